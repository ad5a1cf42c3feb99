/*
 * Runs the page stack, the back step and the swipe gestures in a real browser, with the shell
 * built anew for each test. Tests open pages, side panels, sheets and dialogs, go back by key,
 * arrow or finger, and compare the titles on the stack, the focus and the inert layers. The width
 * of the window decides whether a page covers the list or stands beside it. The stack and the time
 * of the last press in the list are module state, so the order of presses and openings within a
 * test matters.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page as browser } from 'vitest/browser';
import { bus } from '#core/bus';
import { confirmDlg } from './dialog';
import { $, $$, h, html } from './html';
import { opens } from './opens';
import { overlayStack } from './overlays';
import { closeAllPages, handleBack, page, stack, stillWanted } from './pages';
import { sheet } from './sheet';
import { buildShell, registerTab, switchTab } from './shell';
import { openSide } from './side';
import { press } from './testing';

/**
 * Gives each drawn tab one row, which serves as the pressed or focused element of the list.
 */
const drawn = vi.fn((tab: HTMLElement) => tab.append(h(html`<button class="chat-item">Чат</button>`)));

beforeEach(() => {
  document.body.append(h(html`<div id="app"></div>`));
  for (const id of ['chats', 'settings'] as const) registerTab(id, drawn);
  buildShell($('#app')!);
  switchTab('chats');
});

afterEach(async () => {
  // The stack would keep its entries if only `#app` were removed, and the next test would start
  // with them.
  closeAllPages();
  $('#app')!.remove();
  // Wide tests change the window, and the narrow size is what the swipe distances below are
  // reckoned from.
  await browser.viewport(390, 844);
});

const titles = (): string[] => stack.map(({ el }) => $('.title', el)!.textContent!);
const wide = (): Promise<void> => browser.viewport(1280, 800);

test('the pages about a chat close with it, and no others', () => {
  // The pages of chat 7 lie below and above the one of chat 8, so a page that isn't on top has to
  // close as well.
  for (const [title, chat] of [
    ['Роли', 7],
    ['Другой', 8],
    ['Права', 7],
  ] as const)
    page({ title, chat, replace: false });
  bus.emit('chat_removed', 7);
  expect(titles()).toEqual(['Другой']);
});

test('what lies beneath a side panel is out of use; whoever came with the keyboard is back in its place', async () => {
  await wide();
  const row = $<HTMLButtonElement>('#tab-chats .chat-item')!;
  row.focus();
  const { el } = openSide(h(html`<section><button data-back>Назад</button></section>`));
  expect([row.matches('[inert] *'), document.activeElement]).toEqual([true, el]);
  // The focus is inside the panel when it goes, and so has to be handed back to the row.
  $('button', el)!.focus();
  $('.navbar [data-tab="chats"]')!.click();
  expect([row.matches('[inert] *'), document.activeElement]).toEqual([false, row]);
});

test('a back step closes the topmost thing only, down to the chats tab', () => {
  const closed: string[] = [];
  const note = (name: string) => () => void closed.push(name);
  switchTab('settings');
  openSide(h(html`<div></div>`), { onClose: note('side') });
  const guarded = page({ onClose: note('page') });
  let asked = 0;
  // True on the first call only: that step is used up by the hook, and the next one closes the
  // page.
  guarded.el.__onBack = () => asked++ === 0;
  sheet({ onClose: note('sheet') });
  void confirmDlg('Точно?');
  const viewer = h(html`<div class="viewer"></div>`);
  $('#app')!.append(viewer);
  bus.on('viewer:close', () => viewer.remove());

  // Each step notes its result, the names closed since the step before, and whether the viewer and
  // the dialog are still there. A closing dialog stays in the document for its animation, so being
  // inert counts as closed.
  const steps = Array.from({ length: 8 }, () => {
    const done = handleBack();
    return [done, closed.splice(0).join(), !!$('.viewer'), !!$('.modal.show, .modal:not([inert])')];
  });
  expect(steps).toEqual([
    [true, '', false, true],
    [true, '', false, false],
    [true, 'sheet', false, false],
    [true, '', false, false], // the page's own hook used the step up
    [true, 'page', false, false],
    [true, 'side', false, false],
    [true, '', false, false], // back to the chats
    [false, '', false, false],
  ]);
  expect(document.documentElement.dataset.tab).toBe('chats');
});

test('what has opened is no longer on its way: with the next step back, the page beneath closes', async () => {
  const beneath = page({ title: 'Безопасность' });
  // Its opener goes on after the answer, as when a new password has others looked at.
  const ask = opens(async () => async () => {
    await confirmDlg('Сменить пароль?');
    await new Promise(() => {});
  });
  void ask();
  await press('Да');
  // The overlay stack is again as it was at the tap, so comparing it alone wouldn't show that a
  // dialog has opened since.
  await vi.waitFor(() => expect(overlayStack).toEqual([]));
  handleBack();
  expect(beneath.closed).toBe(true);
});

test('a step back while something loads takes back the tap alone', async () => {
  const later = page({ title: 'Чат' });
  let load = (_: () => void) => {};
  const open = vi.fn();
  // Each call replaces `load`, so after two taps it resolves the second one. The first never
  // settles, which is why only `asked[1]` is awaited.
  const show = opens(() => new Promise<() => void>((resolve) => (load = resolve)));
  const asked = [show(), show()];
  handleBack();
  load(open);
  await asked[1];
  // The step was spent on the loading screen: it doesn't open, and the page beneath stays.
  expect([open.mock.calls.length, later.closed]).toEqual([0, false]);

  // A slow page doesn't open over a menu that the user has opened since, but over one that came unasked.
  for (const unasked of [false, true]) {
    // `open` counts over both rounds: still 0 after the menu the user asked for, then 1 after the
    // unasked one.
    const slow = show();
    const menu = sheet({ unasked });
    load(open);
    await slow;
    menu.close();
    expect(open.mock.calls.length).toBe(Number(unasked));
  }

  // The module has loaded, but the screen waits for an answer of the service.
  const nobody = () => {};
  let answer = nobody;
  const chat = opens(async () => async () => {
    // Taken before the wait, so that a back step during it makes `wanted()` false.
    const wanted = stillWanted();
    await new Promise<void>((resolve) => (answer = resolve));
    if (wanted()) page({ title: 'Медленный' });
  });
  const taps = [() => handleBack(), () => $('[data-back]', later.el)!.click()];
  for (const [taken, back] of taps.entries()) {
    const coming = chat();
    // The step back must come after the screen has begun to wait for its answer, which shows in
    // `answer` having been replaced.
    await vi.waitFor(() => expect(answer).not.toBe(nobody));
    back();
    answer();
    await coming;
    answer = nobody;
    // The back step only cancels the slow screen and leaves the page. The arrow belongs to that
    // page, so it closes the page and drops the slow screen too.
    expect([titles(), later.closed]).toEqual(taken ? [[], true] : [['Чат'], false]);
  }
});

// At 390 the page makes the list inert, so the focus has to leave it. At 1280 the list stays
// usable, and the focus moves because the row shows keyboard focus.
test.each([390, 1280])('in a window of %i, a page takes the focus of the row that opened it, and gives it back', async (width) => {
  await browser.viewport(width, 800);
  const row = $('.chat-item')!;
  row.focus();
  const open = page({ title: 'Лена' });
  expect(document.activeElement).toBe(open.el);
  handleBack();
  expect(document.activeElement).toBe(row);
});

test('a page that opens closes the sheets and dialogs above it', async () => {
  const closed = vi.fn();
  sheet({ onClose: closed });
  const answer = confirmDlg('Удалить?');
  // `push` closes the panels before it adds the page, so `onClose` has run when it returns, and
  // the open question is answered as dismissed.
  page({ title: 'Чат' });
  expect(closed).toHaveBeenCalledOnce();
  expect(await answer).toBe(null);
});

test('on a wide window a press in the list replaces what is open, any other opening stacks', async () => {
  await wide();
  const row = $('.chat-item')!;
  // The click notes the time of a press in the list, and a page opened less than 4000 ms later
  // replaces the open ones.
  const choose = (title: string) => {
    row.click();
    return page({ title });
  };
  const first = choose('Чат');
  // Opening a page resets that time, so this one stacks without a press in between.
  page({ title: 'Профиль' });
  expect(titles()).toEqual(['Чат', 'Профиль']);
  expect($('.tabs')!.inert).toBe(false);

  choose('Другой чат');
  expect(titles()).toEqual(['Другой чат']);
  expect(first.closed).toBe(true);
  // Replaced pages are removed without animation, so the old ones are gone at once.
  expect($$('.page')).toHaveLength(1);

  row.click();
  // A press outside the list sets the noted time back to 0, and the earlier click on the row no
  // longer counts.
  $('.page')!.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  page({ title: 'Из страницы' });
  expect(titles()).toEqual(['Другой чат', 'Из страницы']);

  row.click();
  // Only the date is moved. At 4000 ms the press is just too old, since the limit itself is
  // excluded, so the page becomes the third on the stack.
  vi.useFakeTimers({ now: Date.now() + 4000, toFake: ['Date'] });
  page({ title: 'Поздно' });
  vi.useRealTimers();
  expect(stack).toHaveLength(3);

  // An explicit `replace` needs no press in the list and clears all three.
  page({ title: 'Вместо', replace: true });
  expect(titles()).toEqual(['Вместо']);

  row.click();
  const wanted = stillWanted();
  vi.useFakeTimers({ now: Date.now() + 20_000, toFake: ['Date'] });
  // This call also renews the time of the press. Without it the page would stack, since 20 seconds
  // have passed since the click.
  expect(wanted()).toBe(true);
  page({ title: 'Долго в пути' });
  vi.useRealTimers();
  expect(titles()).toEqual(['Долго в пути']);

  // A page about the open conversation opens on top of it.
  page({ title: 'Канал', cls: 'chat-page', replace: true });
  row.parentElement!.dataset.aboutChat = '';
  // With the mark, the conversation at the bottom is kept and only what lies above it is replaced:
  // the second title takes the place of the first.
  for (const title of ['События', 'Участники']) choose(title);
  expect(titles()).toEqual(['Канал', 'Участники']);
  delete row.parentElement!.dataset.aboutChat;
  choose('Чат');
  expect(titles()).toEqual(['Чат']);

  switchTab('settings');
  expect(stack).toHaveLength(0);

  // This tab has no list column.
  switchTab('friends');
  const over = page({ title: 'Илья' });
  // Even on a wide window, a page opened from this tab covers it, so the tab turns inert until the
  // page closes.
  expect($('.tabs')!.inert).toBe(true);
  over.close();
  expect($('.tabs')!.inert).toBe(false);
});

test('a page knows when it is covered and on top again, and ends once', async () => {
  const events: string[] = [];
  const open = (name: string) =>
    page({
      title: name,
      onTop: (top) => events.push(`${name} ${top ? 'on top' : 'covered'}`),
      onClose: () => events.push(`${name} closed`),
    });
  const below = open('A');
  const above = open('B');
  above.signal.addEventListener('abort', () => events.push('B signal'));
  expect([$('.tabs')!.inert, below.el.inert, above.el.inert]).toEqual([true, true, false]);
  // Closing before the page was drawn, and twice, does no harm.
  above.close();
  above.close(true);
  // The signal fires before `onClose`, and the page beneath hears that it is on top only after
  // both. The second close adds nothing.
  expect(events).toEqual(['A covered', 'B signal', 'B closed', 'A on top']);
  expect(below.el.inert).toBe(false);
  $('[data-back]', below.el)!.click();
  expect(events.at(-1)).toBe('A closed');
  // The closing animation has to end first. `reveal` does nothing for an aborted signal, so no
  // `show` or `covered` is added afterwards.
  await expect.poll(() => $$('.page, .covered, .show, .tabs[inert]').length).toBe(0);
});

/** Moves a finger along these points. */
function swipe(target: Element, ...points: [x: number, y: number][]): void {
  // The first point starts the touch and the others move it. All share one identifier, so they
  // count as the same finger.
  for (const [i, [clientX, clientY]] of points.entries()) {
    const touches = [new Touch({ identifier: 1, target, clientX, clientY })];
    target.dispatchEvent(new TouchEvent(i ? 'touchmove' : 'touchstart', { bubbles: true, touches }));
  }
  target.dispatchEvent(new TouchEvent('touchend', { bubbles: true }));
}

// The limit is 0.33 of the width and must be exceeded: at 390 px that is 128.7, so exactly this
// much stays open and 130 closes. A swipe may start up to 28 px from the edge, so 29 is too far.
test.each<[string, [number, number][], closed: boolean]>([
  [
    'a third of the window isn’t enough',
    [
      [0, 400],
      [100, 400],
      [0.33 * 390, 400],
    ],
    false,
  ],
  [
    'a little more is',
    [
      [0, 400],
      [100, 400],
      [130, 400],
    ],
    true,
  ],
  [
    'not from the edge',
    [
      [29, 400],
      [200, 400],
    ],
    false,
  ],
  [
    'first down, then across',
    [
      [10, 400],
      [12, 415],
      [300, 415],
    ],
    false,
  ],
])('swiping back: %s', (_, points, closed) => {
  const entry = page();
  swipe(entry.el, ...points);
  expect(entry.closed).toBe(closed);
  // Whether it closes or springs back, neither the page nor the layer beneath may keep its drag
  // class or shifted position.
  expect($$('.dragging, [style*="transform: translateX(-"]')).toHaveLength(0);
});

test.each([
  [110, false],
  [111, true],
])('a sheet pulled down by %i px closes: %s', (distance, closed) => {
  const { el, signal, close } = sheet({ title: 'Лист', body: html`<div style="height: 2000px"></div>` });
  // The finger first goes down 40 px to begin the pull and then to the full distance. 110 px isn't
  // enough, 111 is.
  swipe($('.sheet-head', el)!, [200, 100], [200, 140], [200, 100 + distance]);
  expect(signal.aborted).toBe(closed);
  close();
});

test('a sheet whose content is scrolled stays where it is', () => {
  const { body, signal, close } = sheet({ body: html`<div style="height: 2000px"></div>` });
  // The content needs a limited height and its own scrolling, or setting `scrollTop` would have no
  // effect.
  body.style.cssText = 'height: 200px; overflow: auto';
  body.scrollTop = 50;
  // At 300 px the pull is far beyond the closing distance, so only the scroll position keeps the
  // sheet open.
  swipe(body.firstElementChild!, [200, 100], [200, 400]);
  expect(signal.aborted).toBe(false);
  close();
});
