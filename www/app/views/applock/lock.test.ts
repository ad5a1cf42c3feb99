import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { setPin, tryPin } from '#core/account/appcode';
import { lockCfg } from '#core/account/applock';
import { ls } from '#core/ls';
import { $, h, html } from '#kit/html';
import { showLock } from './watch';

const app = h(html`<div id="app"><button>Секрет</button></div>`);
document.body.append(app);
/**
 * Counts only the gates that can be used; an inert one doesn't count.
 */
const locks = () => document.querySelectorAll('.gate:not([inert])').length;

afterEach(() => {
  localStorage.clear();
  window.QuorvexNative = undefined;
});

test('whoever asks for the lock while it is up waits for the same code, and what had the focus gets it back', async () => {
  setPin('2580');
  const button = $<HTMLButtonElement>('button', app)!;
  button.focus();
  const opened = vi.fn();
  const both = [showLock(), showLock()].map((lock) => lock.then(opened));
  await vi.waitUntil(locks);
  expect(locks()).toBe(1);
  expect([app.inert, button.checkVisibility({ contentVisibilityAuto: true })]).toEqual([true, false]);
  await userEvent.keyboard('1111');
  await vi.waitUntil(() => ls.get('applock_fails') === 1);
  expect(opened).not.toHaveBeenCalled();
  // Backspace takes the 8 away, so 25 and then 80 make 2580.
  await userEvent.keyboard('258{Backspace}80');
  await Promise.all(both);
  expect(opened).toHaveBeenCalledTimes(2);
  expect([app.inert, document.activeElement, ls.get('applock_fails')]).toEqual([false, button, 0]);
});

test('a finger opens it where its owner wants that, even while codes have to wait; the wait stays', async () => {
  const biometric = vi.fn();
  window.QuorvexNative = { canBiometric: () => true, biometric };
  setPin('2580', { bio: true });
  const until = Date.now() + 30_000;
  ls.set('applock_until', until);
  const opened = vi.fn();
  const lock = showLock().then(opened);
  await vi.waitUntil(() => biometric.mock.calls.length);
  // The code is right, but the wait is still on, so it is refused.
  await userEvent.keyboard('2580');
  await vi.waitUntil(() => $('.pin-hint')?.textContent?.startsWith('Слишком много попыток'));
  window.quorvexBiometric?.(false);
  expect(opened).not.toHaveBeenCalled();
  window.quorvexBiometric?.(true);
  await lock;
  expect(ls.get('applock_until')).toBe(until);
  expect(lockCfg()).toMatchObject({ bio: true, timeout: 60 });
});

test('a clock that was ahead when the wait began keeps nobody out for as long as it was', () => {
  // Only Date is faked; real timers go on running.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(2035, 0) });
  setPin('2580');
  // Five wrong codes start a wait that ends in 2035. With the clock back in 2027 it would last
  // eight years, yet only 30 seconds are asked for.
  for (let i = 0; i < 5; i++) tryPin('1111');
  vi.setSystemTime(Date.UTC(2027, 0));
  expect(tryPin('2580')).toBe('Слишком много попыток. Подождите 30 с');
  vi.setSystemTime(Date.now() + 30_000);
  expect(tryPin('2580')).toBeNull();
  vi.useRealTimers();
});
