/*
 * Drives voice recordings through the open chat the way a user does: clicks on the buttons, then
 * reads the bar, the timer and the dialogs. Time is real, so what the recording's 100 ms tick
 * brings about is polled for, while what a click does at once is checked directly. The tests share
 * `state`, `service` and chat 7, so what one leaves behind can reach the next.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Message } from '#common/types';
import { bus } from '#core/bus';
import { setRunning } from '#core/calls';
import { service } from '#core/standin';
import { state } from '#core/state';
import { openGate } from '#kit/gate';
import { $, h, html } from '#kit/html';
import { closeAllPages, handleBack, page } from '#kit/pages';
import '../features';
import '../start';
import { renderComposer } from '../composer/composer';
import { openChat } from '../open';
import { type ChatView, openPages } from '../view';
import { clock } from './panel';

const wait = (ms: number) => new Promise((done) => setTimeout(done, ms));

/**
 * `openChat` resolves before the messages have arrived, so their request is answered only
 * afterwards, with an empty list.
 */
async function open(): Promise<ChatView> {
  document.body.innerHTML = '<div id="app"></div>';
  state.me = { id: 1, name: 'Я' };
  state.chats.set(7, { id: 7, type: 'private', title: 'Лена', member: true });
  await openChat(7);
  (await service.next('GET /api/chats/7/messages')).answer([]);
  return openPages.get(7)!;
}

/** Starts a recording like a key press: it is locked from the beginning. */
async function record(view: ChatView): Promise<void> {
  view.$('.send')!.click();
  await expect.poll(() => view.$('.rec-bar')).not.toBeNull();
}

afterEach(() => {
  closeAllPages();
  localStorage.clear();
  vi.restoreAllMocks();
});

// The tenths are cut, not rounded: 59.99 gives 599 tenths and so 0:59,9, where rounding would
// already show a full minute.
test.each([
  [0.69, '0:00,6'],
  [59.99, '0:59,9'],
  [600.04, '10:00,0'],
])('%d seconds are shown as %s', (seconds, shown) => expect(clock(seconds)).toBe(shown));

test('pauses count for nothing, and what is refused can be sent again', async () => {
  // Each upload ends at once with status 429, without reaching a network, so the first attempt and
  // the repeated one are both refused.
  vi.spyOn(XMLHttpRequest.prototype, 'status', 'get').mockReturnValue(429);
  vi.spyOn(XMLHttpRequest.prototype, 'send').mockImplementation(function (this: XMLHttpRequest) {
    this.onload?.(new ProgressEvent('load'));
  });
  const view = await open();
  const sent: Message[] = [];
  bus.on('msg:new', (message) => void sent.push(message), view);
  await record(view);
  await expect.poll(() => view.$('[role="timer"]')!.textContent).toMatch(/^0:01/);
  view.$('[data-act="pause"]')!.click();
  const stood = view.$('[role="timer"]')!.textContent;
  await wait(2000);
  // The tick does nothing while `pausedAt` is set, so the text stands still for the two seconds.
  expect(view.$('[role="timer"]')!.textContent).toBe(stood);
  view.$('.send')!.click();

  await expect.poll(() => $('.modal h2')?.textContent).toBe('Голосовое сообщение не отправлено');
  // A dialog that opens without a tap ignores the first click, and each one that quickly follows another.
  const again = () => {
    $('.modal:not([inert]) .primary')?.click();
    return sent.length;
  };
  // Each poll clicks once more, a second apart. The second `msg:new` comes from `sendRecording`
  // calling itself with the same recording.
  await expect.poll(again, { interval: 1000 }).toBe(2);
  // About 1.1 s were recorded, which rounds to 1. With the 2 s pause counted in, it would be 3.
  for (const { type, media } of sent) expect([type, (media as { duration: number }).duration]).toEqual(['voice', 1]);
});

test('a change of what one may do here waits for the end of the recording', async () => {
  const view = await open();
  await record(view);
  view.chat.write_restricted = true;
  renderComposer(view);
  expect(view.$('.composer-note')).toBeNull();
  // Discarding clears `writing.recording` and then renders the composer again, in the same click,
  // so the note needs no polling.
  view.$('[data-act="discard"]')!.click();
  expect(view.$('.composer-note')).not.toBeNull();
  expect(view.$('.rec-bar')).toBeNull();
});

test('a recording under another page waits there', async () => {
  const view = await open();
  await record(view);
  const above = page({ title: 'Ещё' });
  await expect.poll(() => view.$('.rec-bar.paused')).not.toBeNull();
  above.close(true);
  // Coming back doesn't resume the recording: only the user does that, and being locked it needs
  // no finger meanwhile.
  expect(view.$('.rec-bar.locked.paused')).not.toBeNull();
  view.entry.close(true);
  expect(view.writing.recording).toBeNull();
});

test('behind a lock nothing is recorded', async () => {
  const view = await open();
  await record(view);
  const lock = openGate(h(html`<section></section>`), { level: 'app lock' });
  await expect.poll(() => view.$('.rec-bar.locked.paused')).not.toBeNull();
  lock.close();
  view.$('[data-act="discard"]')!.click();
});

test('what is said in a call that comes meanwhile is not recorded, unless the user goes on', async () => {
  const view = await open();
  await record(view);
  // Registered before the call is set, so that a failed expectation doesn't leave a running call
  // to the later tests.
  onTestFinished(() => setRunning('one', null));
  setRunning('one', { end: () => {}, hold: () => {}, goOn: () => {}, switchMic: async () => false, applySinks: () => {} });
  await expect.poll(() => view.$('.rec-bar.locked.paused')).not.toBeNull();
  // When it paused, the recording took this call as its own, so the same call doesn't pause it a
  // second time.
  view.$('[data-act="pause"]')!.click();
  await expect.poll(() => view.$('[role="timer"]')!.textContent).toMatch(/^0:01/);
  expect(view.$('.rec-bar.paused')).toBeNull();
  view.$('[data-act="discard"]')!.click();
});

test('a step back asks before a recording is thrown away, and so does a reload; until the answer it waits', async () => {
  // `dispatchEvent` returns false when a listener has prevented the event, which is how a page
  // asks before a reload.
  const mayGo = () => dispatchEvent(new Event('beforeunload', { cancelable: true }));
  const view = await open();
  expect(mayGo()).toBe(true);
  await record(view);
  expect(mayGo()).toBe(false);
  // Below 0.7 s `mayLeave` has nothing to ask about, and the step back would discard the recording
  // without a dialog.
  await expect.poll(() => view.$('[role="timer"]')!.textContent).toMatch(/^0:01/);
  handleBack();
  await expect.poll(() => $('.modal h2')?.textContent).toBe('Удалить запись?');
  expect(view.$('.rec-bar.paused')).not.toBeNull();
  // This step back closes the question, which counts as a no: the recording is kept, still paused.
  handleBack();
  await expect.poll(() => $('.modal')).toBeNull();
  expect(view.$('.rec-bar.paused')).not.toBeNull();
  view.$('[data-back]')!.click();
  await expect.poll(() => $('.modal .danger')).not.toBeNull();
  $('.modal .danger')!.click();
  await expect.poll(() => view.signal.aborted).toBe(true);
  expect(view.writing.recording).toBeNull();
  expect(mayGo()).toBe(true);
});
