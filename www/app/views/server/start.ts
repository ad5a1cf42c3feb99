import { bus } from '#core/bus';
import { lsPlain } from '#core/ls';
import { native } from '#core/platform';

// Whoever signs in next on this device says their own age.
bus.on('page:end', () => {
  for (const key of lsPlain.keys('nsfw_ok_')) lsPlain.del(key);
});

// The wrapper looks for games only while the user's status is kept from them.
bus.on('start:user', () => native('setGameDetect', false));
