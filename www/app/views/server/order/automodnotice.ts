import { bus } from '#core/bus';
import { toast } from '#kit/toast';

/** Once a server has been opened, those who keep order there are told what the moderation has stopped. */
bus.on('ws:automod', ({ user, reason }) => toast(`🛡 Автомодерация: ${user} — ${reason}`));
