import { bus } from '#core/bus';
import { lsPlain } from '#core/ls';

// The next user of this device has to confirm their age again.
bus.on('page:end', () => {
  for (const key of lsPlain.keys('nsfw_ok_')) lsPlain.del(key);
});
