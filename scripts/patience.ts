import { vi } from 'vitest';

const { waitFor, waitUntil } = vi;
/** As long as `expect.poll`: the machine may be busy with other tests, and the module in question still load. */
const patient = (options: Parameters<typeof waitFor>[1]) => ({
  timeout: 30_000,
  ...(typeof options === 'number' ? { timeout: options } : options),
});
vi.waitFor = (check, options) => waitFor(check, patient(options));
vi.waitUntil = (check, options) => waitUntil(check, patient(options));
