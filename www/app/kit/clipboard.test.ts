/*
 * Takes `copyText` through three cases in order: both ways fail, only the old command works, then
 * the clipboard works. The missing toast must be checked before the first success shows one.
 */
import { expect, test, vi } from 'vitest';
import { copyText } from './clipboard';
import { $ } from './html';

test('only what was copied is called copied', async () => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('denied'));
  const command = vi.spyOn(document, 'execCommand').mockReturnValue(false);
  expect(await copyText('а')).toBe(false);
  expect($('.toast')).toBeNull();
  command.mockReturnValue(true);
  expect(await copyText('а')).toBe(true);
  expect($('.toast')?.textContent).toBe('Скопировано');
  write.mockResolvedValue();
  expect(await copyText('а')).toBe(true);
  // The last copy never reached the fallback.
  expect(command).toHaveBeenCalledTimes(2);
});
