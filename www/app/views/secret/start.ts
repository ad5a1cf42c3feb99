import { after } from '#core/async';
import { bus } from '#core/bus';
import { state } from '#core/state';

// Others can only begin a secret chat with somebody who has published a key.
bus.on('start:online', () => {
  after(2500, () => void import('#core/secret/devicekey').then(({ initE2E }) => initE2E(state.me)));
});
