import { bus } from '#core/bus';
import { goOnWith } from '#core/device/begunwork';
import { lsPlain } from '#core/ls';

// Whoever signs in next on this device says their own age.
bus.on('page:end', () => {
  for (const key of lsPlain.keys('nsfw_ok_')) lsPlain.del(key);
});

goOnWith('emoji', async () => (await import('./emoji')).resumeEmoji);
