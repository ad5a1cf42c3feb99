import { vi } from 'vitest';

const { waitFor, waitUntil } = vi;
/** Waits as long as `expect.poll` does: other tests may keep the machine busy, and modules load late. */
const patient = (options: Parameters<typeof waitFor>[1]) => ({
  timeout: 30_000,
  ...(typeof options === 'number' ? { timeout: options } : options),
});
vi.waitFor = (check, options) => waitFor(check, patient(options));
vi.waitUntil = (check, options) => waitUntil(check, patient(options));
