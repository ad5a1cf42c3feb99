/*
 * Checks that a signal aborted beforehand rejects as cancelled, with status 0.
 */
import '../standin';
import { expect, test } from 'vitest';
import { upload } from './upload';

test('an upload that is cancelled before it starts sends nothing', async () => {
  await expect(upload(new Blob(['x']), 'x', undefined, AbortSignal.abort())).rejects.toMatchObject({ canceled: true, status: 0 });
});
