/*
 * Opens real call windows in a browser, with the application's styles, and checks what they do to
 * the page around them: focus, back stack, inert and hidden elements, layout and the lock. A
 * window goes from open to minimised and back, and finally closes; the tests compare the page
 * after each of these steps. The document, the overlay stack and the list of minimised calls are
 * shared, so the tests close the windows they open. A closed window that was visible fades for 400
 * ms before it is removed, hence the polling at the end.
 */
import '/www/styles/index.css';
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openGate } from '#kit/gate';
import { $, $$, h, html } from '#kit/html';
import { closePanels, overlayStack } from '#kit/overlays';
import { openPanel } from '#kit/panel';
import { followRing, showRing } from './group/ring';
import { CallWindow, controls } from './window';

test('a call shrinks to a bar, and each call ends only its own', async () => {
  const act = vi.fn();
  const [one, many] = ['Марина', 'Поход'].map((title) => new CallWindow({ cls: 'some', title, icon: 'phone', act }));
  // The buttons are added after the window was built and still work, because the click listener
  // sits on the window and looks for the nearest `data-act`.
  one.el.append(
    ...new DOMParser().parseFromString(String(controls([{ act: 'mute', icon: 'mic', label: 'Микрофон' }])), 'text/html').body.children,
  );
  $('button', one.el)!.click();
  expect(act).toHaveBeenCalledWith('mute');
  // Acts as the back key. The window opened last is on top of the stack, so only `many` is
  // minimised.
  overlayStack.at(-1)?.();
  expect([one.minimized, many.minimized]).toEqual([false, true]);
  // Pages that open beneath a call minimise it, but not one that still rings.
  one.rings = true;
  closePanels();
  expect(one.minimized).toBe(false);
  one.rings = false;
  closePanels();
  expect(one.minimized).toBe(true);
  one.tick('0:07');
  // Both calls are minimised now, but only the one minimised last shows a bar.
  expect($$('.call-mini').map(({ textContent }) => textContent)).toEqual(['Марина· 0:07']);
  one.restore();
  // `many` gets its bar back, with the placeholder, because `tick` was never called on it.
  expect($$('.call-mini').map(({ textContent }) => textContent)).toEqual(['Поход· …']);
  one.minimize();
  // A minimised window closes without appearing again.
  many.close();
  // `many` is gone at once, without the fade, and the remaining bar belongs to `one`.
  expect([$$('.call-page'), $$('.call-mini').length]).toEqual([[one.el], 1]);
  $('.call-mini')!.click();
  // Restoring puts the window on the back stack once more; a length of 1 shows that minimising had
  // taken the earlier entry off.
  expect([one.minimized, $('.call-mini'), overlayStack.length]).toEqual([false, null, 1]);
  one.close();
  await expect.poll(() => $$('.call-page')).toHaveLength(0);
  expect(overlayStack).toEqual([]);
});

test('on a narrow phone with the largest letters the controls stay apart, and an invitation leaves room for the rest', () => {
  // Enlarges the whole page, as the largest letter size would.
  document.body.style.zoom = '1.6';
  onTestFinished(() => void document.body.style.removeProperty('zoom'));
  const call = new CallWindow({ cls: 'some', title: 'Марина', icon: 'phone', act: vi.fn() });
  const keys = ['Камера', 'Повернуть', 'Микрофон', 'Экран', 'Вместе', 'Звук', 'Слышать'].map((label) => ({
    act: label,
    icon: 'mic' as const,
    label,
  }));
  // Draws a row of `count` controls plus the one that ends the call, and returns the boxes of the
  // icons in order.
  const boxes = (count: number) => {
    const row = h(controls([...keys.slice(0, count), { act: 'end', icon: 'phoneDown', label: 'Завершить', end: true }]));
    call.el.replaceChildren(row);
    return $$('.ic', row).map((mark) => mark.getBoundingClientRect());
  };
  for (const count of [3, 4, 5, 6, 7])
    boxes(count).forEach(({ left, top }, at, all) => {
      // Each icon has to lie below its predecessor, on a new line, or to the right of it. The
      // first has none to compare with.
      const before = all[at - 1];
      expect(!before || before.bottom <= top || before.right <= left, `${at} of ${count}`).toBe(true);
    });
  call.close();
  showRing({ chat_id: 3, mode: 'call', title: 'Поход', from: { id: 8, name: 'Илья Кравцов' }, video: true });
  expect($('.banner')!.getBoundingClientRect().height).toBeLessThan(innerHeight / 2);
  followRing({ chat_id: 3, state: null });
});

test('whoever writes has the focus back however often the call is shrunk, and when it is over', async () => {
  const field = h(html`<input>`);
  document.body.append(field);
  onTestFinished(() => field.remove());
  field.focus();
  const call = new CallWindow({ cls: 'some', title: 'Марина', icon: 'phone', act: vi.fn() });
  // Each round starts with the window focused and must end in the field. After `close` there is no
  // bar to click, so the loop stops there.
  for (const end of ['minimize', 'minimize', 'close'] as const) {
    expect(document.activeElement).toBe(call.el);
    call[end]();
    expect(document.activeElement).toBe(field);
    if (end === 'close') break;
    // The bar has the focus when it disappears. `rise` must not remember it as the place to return
    // to, or the next round would lose the field.
    $('.call-mini')!.focus();
    $('.call-mini')!.click();
  }
  await expect.poll(() => $$('.call-page')).toHaveLength(0);
});

test('what was open when a call came is out of reach beneath it, and there again when no call is over it any more', async () => {
  const { close, signal } = openPanel(h(html`<div class="picture"></div>`), { whole: true, leave: 0 });
  const picture = $('.picture')!;
  // `one` opens last and covers both the picture and `group`; `group` covers only the picture.
  const [group, one] = ['Поход', 'Марина'].map((title) => new CallWindow({ cls: 'some', title, icon: 'phone', act: vi.fn() }));
  expect([picture.inert, group.el.inert, one.el.inert]).toEqual([true, true, false]);
  group.close();
  // An element stays inert as long as one open call still covers it, here `one`.
  expect(picture.inert).toBe(true);
  one.minimize();
  expect(picture.inert).toBe(false);
  one.restore();
  expect([picture.inert, one.el.inert]).toEqual([true, false]);
  one.close();
  // The back stack leads to the picture again.
  overlayStack.at(-1)?.();
  // The aborted signal shows that the entry left on the stack was the picture's and has closed it.
  expect([picture.inert, signal.aborted, overlayStack]).toEqual([true, true, []]);
  close();
  await expect.poll(() => $$('.call-page')).toHaveLength(0);
});

test('a call that was small when a dialog opened is heard over it once it is large again', async () => {
  const call = new CallWindow({ cls: 'some', title: 'Поход', icon: 'phone', act: vi.fn() });
  // The dialog opens while the call is only a bar, so the call hasn't covered it yet. `restore`
  // has to do that and lift the hiding from its own window.
  call.minimize();
  const { close } = openPanel(h(html`<div class="picture"></div>`), { whole: true, leave: 0 });
  call.restore();
  expect([call.el.ariaHidden, $('.picture')!.ariaHidden, document.activeElement]).toEqual([null, 'true', call.el]);
  call.close();
  // Checked without waiting: the page beneath is released before the window has faded.
  expect($('.picture')!.ariaHidden).toBe(null);
  close();
  await expect.poll(() => $$('.call-page')).toHaveLength(0);
});

test('behind a lock a call keeps its window above it, and nothing else shows; made small, it leaves the lock to be opened', async () => {
  const app = h(html`<div id="app"><button>Секрет</button></div>`);
  document.body.append(app);
  onTestFinished(() => app.remove());
  const page = $('button', app);
  const end = vi.fn();
  // `act` is only a mock, so pressing the button doesn't close the window and the test can go on
  // with it.
  const call = new CallWindow({ cls: 'one-call', title: 'Марина', icon: 'phone', act: end });
  call.el.append(h(html`<button data-act="end">Завершить</button>`));
  const [pad, onKey] = [h(html`<section><button>1</button></section>`), vi.fn()];
  const lock = openGate(pad, { level: 'app lock', hides: true, onKey });
  // Also counts elements as unseen that keep their box but have `visibility: hidden`. A missing
  // element is unseen too.
  const seen = (el: Element | null) => !!el?.checkVisibility({ visibilityProperty: true, contentVisibilityAuto: true });
  await expect.poll(() => [seen(page), seen(call.el), pad.inert]).toEqual([false, true, true]);
  $('button', call.el)!.focus();
  // Enter presses the focused button of the call, and the digit must not reach the lock while the
  // call is large.
  await userEvent.keyboard('{Enter}2');
  expect([end.mock.calls, onKey.mock.calls]).toEqual([[['end']], []]);
  call.minimize();
  // The page stays hidden behind the lock, the bar shows above it, and the pad can be used again,
  // so the next digit arrives there.
  await expect.poll(() => [seen(page), seen($('.call-mini')), pad.inert]).toEqual([false, true, false]);
  await userEvent.keyboard('2');
  expect(onKey).toHaveBeenCalledOnce();
  lock.close();
  await expect.poll(() => seen(page)).toBe(true);
  call.close();
});
