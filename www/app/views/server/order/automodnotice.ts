import { bus } from '#core/bus';
import { toast } from '#kit/toast';

/** Loads with the first opened server. Only moderators get this frame. */
bus.on('ws:automod', ({ user, reason }) => toast(`🛡 Автомодерация: ${user} — ${reason}`));
