/*
 * Checks which way openOutside sends an address: to the native bridge, to a new window, to a saved
 * file or nowhere. The spies replace the browser's own actions, so nothing really opens or
 * downloads.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { openOutside } from './outside';

const opened = vi.spyOn(window, 'open').mockReturnValue(null);
const saved = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue();

afterEach(() => {
  // With a bridge left over, the next test would never reach window.open.
  delete window.QuorvexNative;
  vi.clearAllMocks();
});

test('an address that would run as this page reaches neither a window nor the native side', () => {
  const bridge = vi.fn();
  // The URL parser drops leading spaces and line breaks and lowers the case of the scheme, so the
  // first three all come out as `javascript:`.
  const hostile = [
    'javascript:alert(1)',
    ' java\nscript:alert(1)',
    'JavaScript://a.example/invoice/12345678',
    'data:text/html,a',
    'vbscript:a',
    '',
  ];
  for (const openUrl of [undefined, bridge]) {
    window.QuorvexNative = { openUrl };
    for (const address of hostile) openOutside(address);
  }
  expect([opened.mock.calls, bridge.mock.calls]).toEqual([[], []]);
  // The bridge of the last round is still set; `false` means open, not download.
  openOutside('https://a.example/');
  expect(bridge).toHaveBeenCalledWith('https://a.example/', false);
});

test('new windows know nothing of this one, and a decrypted file is saved, never shown in one', () => {
  openOutside('https://a.example/');
  expect(opened.mock.calls).toEqual([['https://a.example/', '_blank', 'noopener']]);
  // A blob made here has the page's own origin, so saveFile clicks a link without awaiting
  // anything, and the click is already counted below.
  openOutside(URL.createObjectURL(new Blob(['<script>'], { type: 'text/html' })));
  expect(opened).toHaveBeenCalledTimes(1);
  expect(saved).toHaveBeenCalledTimes(1);
});
