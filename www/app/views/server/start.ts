import { bus } from '#core/bus';

// Whoever signs in next on this device says their own age.
bus.on('page:end', () => {
  try {
    for (const key of Object.keys(localStorage)) if (key.startsWith('nsfw_ok_')) localStorage.removeItem(key);
  } catch {}
});
