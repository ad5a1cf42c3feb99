import { bus } from '#core/bus';
import { native } from '#core/platform';

// Whoever signs in next on this device says their own age.
bus.on('page:end', () => {
  try {
    for (const key of Object.keys(localStorage)) if (key.startsWith('nsfw_ok_')) localStorage.removeItem(key);
  } catch {}
});

// The wrapper looks for games only while the user's status is kept from them.
bus.on('start:user', () => native('setGameDetect', false));
