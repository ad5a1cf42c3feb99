/*
 * Checks with real input which presses on "yes" buttons count. Taps land at fixed places while
 * buttons and dialogs are changed beneath them, and `heard` records what got through. Only `wait`
 * moves the faked clock, so a tap takes no time by itself and the gaps between presses are exact.
 */
import '/www/styles/index.css';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { confirmDlg } from './dialog';
import { $, $$, h, html } from './html';
import { openPanel } from './panel';
import { freshApp } from './testing';

/** Fake timers, so that the time between taps is exact on a busy machine. */
beforeAll(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] }));
afterAll(() => void vi.useRealTimers());
beforeEach(() => {
  // Streaks of taps are kept in module state, which outlives a test. This pause lets them run out.
  wait(5000);
  freshApp('<main style="position:fixed;inset:0"></main>');
});
const wait = (ms: number) => vi.advanceTimersByTime(ms);

const PLACE = { x: 200, y: 400 };
/** A real tap at a place. */
const tap = ({ x, y } = PLACE) => userEvent.click(document.documentElement, { force: true, position: { x, y } });
const middle = (element: HTMLElement) => {
  const { x, y, width, height } = element.getBoundingClientRect();
  return { x: x + width / 2, y: y + height / 2 };
};
const heard = vi.fn();
beforeEach(() => heard.mockClear());

/** Puts a button at a place, and removes the others. */
function put(words: string, { x, y } = PLACE): HTMLElement {
  const one = h(html`<button class="btn">${words}</button>`);
  // Centred on the place: for 200, 400 the button spans 140 to 260 across and 380 to 420 down.
  one.style.cssText = `position:fixed;left:${x - 60}px;top:${y - 20}px;width:120px;height:40px`;
  one.onclick = () => heard(one.textContent);
  $('main')!.replaceChildren(one);
  return one;
}

/** Opens a dialog with its button at the place. */
function ask(unasked?: boolean): void {
  void confirmDlg('Продолжить?', '100 ₽', 'Оплатить', false, unasked).then((agreed) => agreed && heard('Оплатить'));
  const dialog = $$('.modal').at(-1)!;
  // Without the transition the dialog is at its final place at once, so the button's middle is
  // measured correctly before the dialog is shifted to put it at `PLACE`.
  dialog.style.transition = 'none';
  dialog.classList.add('show');
  const { x, y } = middle($$('.btn', dialog).at(-1)!);
  dialog.style.translate = `${PLACE.x - x}px ${PLACE.y - y}px`;
}

test.each<[string, (button: HTMLElement) => unknown]>([
  ['other words on the same button', (button) => (button.textContent = 'Купить')],
  ['another price', (button) => (button.textContent = 'Жми! 900 ₽')],
  ['another button', () => put('Вступить')],
  ['a question', () => ask()],
])('whoever taps on at one place agrees to nothing that came there meanwhile: %s', async (_, change) => {
  // The longest gap must still continue a streak and the pause at the end must break it, so
  // `QUIET` has to be above 1400 ms and at most 1550, which is the shortest gap plus 1500.
  for (const gap of [50, 350, 900, 1400]) {
    heard.mockClear();
    const button = put('Жми! 100 ₽');
    wait(2000);
    // Two taps are needed, since `judge` spares a new "yes" only when its streak already has more
    // than one press.
    for (let taps = 0; taps < 2; taps++) {
      await tap();
      wait(gap);
    }
    expect(heard).toHaveBeenCalledTimes(2);
    change(button);
    for (let taps = 0; taps < 3; taps++) {
      await tap();
      wait(gap);
    }
    // A spared tap renews the streak's time but not its `there`, so the new button stays new for
    // all three taps.
    expect(heard).toHaveBeenCalledTimes(2);
    wait(1500);
    await tap();
    await vi.waitFor(() => expect(heard).toHaveBeenCalledTimes(3));
  }
});

test('whoever has asked for a question answers it as quickly as they like, but not by a double tap', async () => {
  put('Купить', { x: 100, y: 100 }).onclick = () => ask();
  await tap({ x: 100, y: 100 });
  // The answer is further than `STRAY` from the first tap, so it starts a streak of its own and
  // counts at once.
  await tap();
  await vi.waitFor(() => expect(heard).toHaveBeenCalledOnce());

  put('Купить').onclick = () => ask();
  wait(2000);
  await userEvent.dblClick(document.documentElement, { force: true, position: PLACE });
  expect(heard).toHaveBeenCalledOnce();
  // The second click of the double tap was stopped, but it put the dialog's button into `there`.
  // So the next tap counts after only 150 ms.
  wait(150);
  await tap();
  await vi.waitFor(() => expect(heard).toHaveBeenCalledTimes(2));
});

test('a bot’s keys that only answer it take each tap, whatever comes to their place', async () => {
  const key = put('Рим');
  // Without `data-does`, a `.kb` has an empty `yes`, and its new words don't matter to `judge`.
  // Once it is set below, the same key is a new "yes" in a running streak.
  key.className = 'kb';
  key.dataset.act = 'botKey';
  for (const answer of ['Рим', 'Осло', 'Лима', 'Баку']) {
    key.textContent = answer;
    await tap();
    wait(200);
  }
  expect(heard).toHaveBeenCalledTimes(4);
  key.dataset.does = 'pay';
  await tap();
  expect(heard).toHaveBeenCalledTimes(4);
});

test('a question that came by itself rests until nobody is busy, here or in another window', async () => {
  ask(true);
  // Each of these keeps the dialog resting: taps elsewhere, typing, a return from another window.
  for (const busy of [() => tap({ x: 20, y: 20 }), () => userEvent.keyboard('f'), () => dispatchEvent(new Event('focus'))]) {
    wait(1400);
    await busy();
    // 2300 ms have passed since the last tap at this place, more than the 1500 that suffice at the
    // end. Only the act in between can keep the dialog resting.
    wait(900);
    await tap();
  }
  expect(heard).not.toHaveBeenCalled();
  wait(5000);
  dispatchEvent(new Event('focus'));
  await tap();
  expect(heard).not.toHaveBeenCalled();
  wait(1500);
  await tap();
  await vi.waitFor(() => expect(heard).toHaveBeenCalledOnce());
});

test('whoever has used what came by itself isn’t held up there when they come back from another window', async () => {
  ask(true);
  wait(1600);
  // A click that counts marks its target as seen, even on a heading.
  await userEvent.click($('.modal h2')!, { force: true });
  dispatchEvent(new Event('focus'));
  await tap();
  await vi.waitFor(() => expect(heard).toHaveBeenCalledOnce());
});

test('a page in a frame that closes itself leaves no "yes" to the taps that go on', async () => {
  put('Оплатить');
  const { close } = openPanel(h(html`<div style="position:fixed;inset:0;z-index:9"><iframe></iframe></div>`), { whole: true, leave: 0 });
  wait(3000);
  close();
  // No tap came before the panel closed, so `judge` alone would let all three pass. They are held
  // back by the rest, which still lasts 2250 ms after closing because the taps go on.
  for (let taps = 0; taps < 3; taps++) {
    wait(750);
    await tap();
  }
  expect(heard).not.toHaveBeenCalled();
  wait(1500);
  await tap();
  expect(heard).toHaveBeenCalledOnce();
});

test('a second Enter answers no question that has only just come, and Enter on and on presses no button that has changed', async () => {
  const button = put('Жми!');
  button.focus();
  await userEvent.keyboard('{Enter}');
  wait(800);
  button.textContent = 'Купить за 100 ₽';
  // The same element is pressed again within `QUIET`, but its `yes` differs from the one
  // remembered in `entered`.
  await userEvent.keyboard('{Enter}');
  expect(heard.mock.calls).toEqual([['Жми!']]);
  wait(1600);
  button.onclick = () => ask();
  await userEvent.keyboard('{Enter}');
  // Enter is too early 150 ms after the question came, and counts at 300 ms.
  wait(150);
  await userEvent.keyboard('{Enter}');
  expect(heard).toHaveBeenCalledOnce();
  wait(150);
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(heard).toHaveBeenCalledTimes(2));
});
