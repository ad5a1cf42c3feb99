import { after } from '#core/async';
import { bus } from '#core/bus';
import { ls } from '#core/ls';
import { untilLoaded } from '#core/net/untilanswered';
import { state } from '#core/state';

// Publishes this device's key: without it, nobody could start a secret chat with the user.
bus.on('start:online', () => {
  after(2500, () => void untilLoaded(() => import('#core/secret/devicekey')).then(({ keepE2E }) => keepE2E(state.me)));
});

const vanishing = () => import('#core/secret/vanishing');
const watchRead = (id: number) => state.chats.get(id)?.ttl && void vanishing().then(({ watchRead }) => watchRead(id));
bus.on('chat:seen', watchRead);
bus.on('chat:read', ({ chat_id }) => watchRead(chat_id));
bus.on('start:user', () => ls.get('vanish') && void vanishing().then(({ sweep }) => sweep()));
