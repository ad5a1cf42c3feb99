/*
 * Checks how taps and keys in a message list act on voice messages, hidden text and pictures,
 * files and games, with real elements, sounds and events. `open` puts messages into `state.msgs`,
 * draws their rows and connects the listeners, so a test can click in `view.list` and read the
 * labels back. Playback, loading and dialogs settle later, hence the polling. `page` holds the
 * abort controller of the view opened last, and `afterEach` ends just that one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Me, Message, User } from '#common/types';
import { state } from '#core/state';
import { $, $$, fill, h, html } from '#kit/html';
import type { PageEntry } from '#kit/pages';
import { gather } from '../feature';
import { rowHtml } from '../list/row';
import { ChatView } from '../view';
import '../features';
import { mayOpen } from '#components/files';
import { onListActs } from './acts';
import { updateRow } from './draw';

const me: Me = { id: 1, name: 'Марина' };
const lena: User = { id: 2, name: 'Лена' };

/** A silent WAV file as a `data:` address. */
function silence(seconds = 1 / 3): string {
  // With the default third of a second the size is 44 + 2666.67, which `ArrayBuffer` cuts to 2710
  // bytes: the header and 2666 samples of one byte. The length fields are taken from `byteLength`,
  // so they fit the cut size.
  const rate = 8000;
  const wave = new DataView(new ArrayBuffer(44 + rate * seconds));
  const write = (at: number, text: string) => [...text].forEach((letter, i) => void wave.setUint8(at + i, letter.charCodeAt(0)));
  // The underscores hold the place of the length that is written at byte 4 below.
  write(0, 'RIFF____WAVEfmt ');
  write(36, 'data');
  for (const [at, value] of [
    [4, wave.byteLength - 8],
    [16, 16],
    [24, rate],
    [28, rate],
    [40, wave.byteLength - 44],
  ])
    wave.setUint32(at, value, true);
  for (const [at, value] of [
    [20, 1],
    [22, 1],
    [32, 1],
    [34, 8],
  ])
    wave.setUint16(at, value, true);
  // Samples of 8 bits are unsigned in a WAV file, so silence is the middle value 128, not 0.
  new Uint8Array(wave.buffer, 44).fill(128);
  return URL.createObjectURL(new Blob([wave], { type: 'audio/wav' }));
}

let page = new AbortController();

/**
 * Opens conversation 7 with these messages. The rows are drawn and in the document before the
 * listeners and the `onOpen` hooks start. A second call replaces both the stored messages and
 * `page`, so a test with two views has to keep the first controller itself.
 */
function open(messages: Partial<Message>[]): ChatView {
  state.me = me;
  page = new AbortController();
  const view = new ChatView({ id: 7, type: 'private', title: 'Лена', member: true });
  // The given fields come last and win over the defaults, as `id: null` does for a pending
  // message. Otherwise the ids count from 1, so the second message has id 2.
  const list = messages.map((fields, i): Message => ({ id: i + 1, chat_id: 7, type: 'text', sender: lena, created_at: 0, ...fields }));
  state.msgs.set(7, list);
  view.el = h(html`<section><div></div></section>`);
  view.list = $('div', view.el)!;
  // The view gets a bare entry with nothing but the signal, through which `afterEach` can end it.
  view.entry = { signal: page.signal } as PageEntry;
  fill(view.list, html`${list.map((message) => rowHtml(view, message))}`);
  document.body.append(view.el);
  onListActs(view);
  for (const start of gather('onOpen')) start(view);
  return view;
}

afterEach(() => {
  page.abort();
  document.body.replaceChildren();
  localStorage.clear();
});

test('voice messages play on by themselves until a video note, at the chosen speed', async () => {
  const voice: Partial<Message> = { type: 'voice', media: { url: silence(), duration: 7 } };
  // The text between the first two voice messages must be skipped, while the video note must end
  // the chain before the third.
  const view = open([voice, {}, voice, { type: 'videonote', media: {} }, voice]);
  const buttons = $$('[data-act="voice"]', view.list);
  const playing = () => buttons.map((button) => button.ariaLabel === 'Пауза');
  const started: number[] = [];
  // At 1.5× a clip lasts about 0.22 s, so polling could miss that it played. The observer records
  // each start, in order.
  new MutationObserver((changes) => {
    for (const { target } of changes)
      if ((target as HTMLElement).ariaLabel === 'Пауза') started.push(buttons.indexOf(target as HTMLElement));
  }).observe(view.list, { subtree: true, attributeFilter: ['aria-label'] });

  $('[data-act="speed"]', view.list)!.click();
  expect($$('[data-act="speed"]', view.list).map((button) => button.textContent)).toEqual(['1,5×', '1,5×', '1,5×']);

  buttons[0].click();
  await expect.poll(() => started).toEqual([0, 1]);
  await expect.poll(playing).toEqual([false, false, false]);
  expect(started).toEqual([0, 1]);
  // The row shows the 7 seconds given in `media.duration`, not the third of a second that the
  // sound really lasts.
  expect($('[data-time]', view.list)!.textContent, 'the whole length shows again').toBe('0:07');
});

test('a voice message that left the list meanwhile starts no other one', async () => {
  const voice: Partial<Message> = { type: 'voice', media: { url: silence(), duration: 7 } };
  const view = open([voice, {}, voice]);
  const button = $$('[data-act="voice"]', view.list)[1];
  button.click();
  await expect.poll(() => button.ariaLabel).toBe('Пауза');
  // Takes the playing message out of the loaded ones but leaves its row, so its button can still
  // be read. Its place can no longer be found when it ends. Code that took the -1 of a failed
  // search for a place and went on to the next index, 0, would start the first message.
  state.msgs.get(7)!.pop();
  await expect.poll(() => button.ariaLabel).toBe('Воспроизвести');
  expect($$('[data-act="voice"]', view.list).map(({ ariaLabel }) => ariaLabel)).toEqual(['Воспроизвести', 'Воспроизвести']);
});

test('a voice message shows how it stands in every conversation that has it', async () => {
  // A minute of sound can't run out during the test, so each change of the labels comes from a tap
  // or from the abort.
  const voice: Partial<Message> = { type: 'voice', media: { url: silence(60), duration: 60 } };
  const beneath = open([voice]);
  const lower = page;
  const above = open([voice]);
  const labels = () => [beneath, above].map(({ list }) => $('[data-act="voice"]', list)!.ariaLabel);
  $('[data-act="voice"]', beneath.list)!.click();
  await expect.poll(labels).toEqual(['Пауза', 'Пауза']);
  $('[data-act="voice"]', above.list)!.click();
  await expect.poll(labels).toEqual(['Воспроизвести', 'Воспроизвести']);
  $('[data-act="voice"]', above.list)!.click();
  await expect.poll(labels).toEqual(['Пауза', 'Пауза']);
  // Closing the upper conversation stops the sound in the lower one too, although that one is
  // still open.
  page.abort();
  await expect.poll(labels).toEqual(['Воспроизвести', 'Воспроизвести']);
  // `afterEach` aborts only the upper view's controller, so the lower one is ended here.
  lower.abort();
});

test('keys move a voice message, and at its end the next one stays silent', async () => {
  const voice: Partial<Message> = { type: 'voice', media: { url: silence(6), duration: 6 } };
  const view = open([voice, voice]);
  const wave = $('.wave', view.list)!;
  const press = (key: string) => wave.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  const told = () => expect.poll(() => wave.ariaValueText);
  press('End');
  await told().toBe('0:06 из 0:06');
  // The four presses go out without a pause, and only the position after the last one is checked.
  for (const key of ['PageDown', 'ArrowRight', 'ArrowRight', 'ArrowLeft']) press(key);
  await told().toBe('0:03 из 0:06');
  press('Home');
  await told().toBe('0:00 из 0:06');
  expect($$('[data-act="voice"]', view.list).map(({ ariaLabel }) => ariaLabel)).toEqual(['Воспроизвести', 'Воспроизвести']);
});

test('a voice message paused while another way to load it is tried stays silent', async () => {
  // Gets its real value only when the stubbed `fetch` is called, so the test waits for that call
  // before it answers.
  let answer = (_copy: Response) => {};
  const asked = vi.fn(
    () =>
      new Promise<Response>((resolve) => {
        answer = resolve;
      }),
  );
  // Has to run before `fetch` is stubbed, or it would wait for an answer that nobody gives.
  const sound = await (await fetch(silence())).blob();
  vi.stubGlobal('fetch', asked);
  const view = open([{ type: 'voice', media: { url: 'data:audio/wav,broken', duration: 7 } }]);
  const button = $('[data-act="voice"]', view.list)!;
  const started = vi.spyOn(HTMLMediaElement.prototype, 'play');
  button.click();
  await expect.poll(() => asked.mock.calls.length).toBe(1);
  // The second tap comes while the answer is still held back, so it has to cancel a start that
  // hasn't happened yet.
  button.click();
  await expect.poll(() => button.ariaLabel).toBe('Воспроизвести');
  answer(new Response(sound));
  // The spy still calls the real `play` and keeps the element it was called on. Once that element
  // has loaded the answer, a count of one shows that loading didn't start it again.
  const audio = started.mock.contexts[0] as HTMLAudioElement;
  await expect.poll(() => audio.readyState).toBe(HTMLMediaElement.HAVE_ENOUGH_DATA);
  expect(started).toHaveBeenCalledTimes(1);
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test('the first tap on hidden words only shows them', () => {
  const view = open([{ text: 'Кто виноват? ||Виктор, и вот код: `42`||' }]);
  const hidden = $('.spoiler', view.list)!;
  // The tap lands on the code inside the spoiler, where two reactions compete: uncovering must
  // win, and no toast may appear.
  $('code', hidden)!.click();
  expect(hidden.classList.contains('on')).toBe(true);
  expect($('.toast')).toBeNull();
});

test('one tap uncovers all hidden pictures of a message, for good, and opens none', () => {
  const item = { type: 'image' as const, url: 'data:,', spoiler: true };
  const view = open([{ type: 'album', media: { items: [item, { ...item, spoiler: false }, item] } }]);
  const acts = () => $$('.cell', view.list).map(({ dataset }) => dataset.act);
  expect(acts()).toEqual(['unveil', 'media', 'unveil']);
  $('.cell canvas', view.list)!.click();
  expect(acts()).toEqual(['media', 'media', 'media']);
  expect($$('.cell', view.list).map(({ ariaLabel }) => ariaLabel)).toEqual(['Фото 1 из 3', 'Фото 2 из 3', 'Фото 3 из 3']);
  // Builds the row anew from its message, so the pictures must stay uncovered even though their
  // old elements are gone.
  updateRow(view, state.msgs.get(7)![0]);
  expect([acts(), $$('.veiled', view.list)]).toEqual([['media', 'media', 'media'], []]);
});

test('a file with a virus stays closed, a risky one of somebody else asks first', async () => {
  const file = (media: Message['media'], sender: User = lena): Message => ({
    id: 1,
    chat_id: 7,
    type: 'file',
    sender,
    created_at: 0,
    media,
  });
  open([]);
  // The virus outweighs the fact that the file is my own. A mere warning, in the next line,
  // doesn't stop my own file.
  expect(await mayOpen(file({ virus: 'Trojan', warn: 'Программа' }, me))).toBe(false);
  expect(await mayOpen(file({ warn: 'Программа' }, me))).toBe(true);
  expect(await mayOpen(file({}))).toBe(true);

  for (const [answer, opens] of [
    ['Отмена', false],
    ['Скачать', true],
  ] as const) {
    // Left unawaited on purpose: the promise settles only after a button in the dialog is clicked,
    // which happens below.
    const asked = mayOpen(file({ warn: 'Программа' }));
    expect(await mayOpen(file({ warn: 'Программа' })), 'a second tap while it asks').toBe(false);
    const button = await vi.waitFor(() => {
      const found = $$('.modal.show .btn').find(({ textContent }) => textContent === answer);
      expect(found).toBeDefined();
      return found!;
    });
    button.click();
    expect(await asked).toBe(opens);
  }
});

test('a document that is still being sent opens from the device', async () => {
  const url = URL.createObjectURL(new Blob(['План на лето']));
  // Without an id the row is found by `temp`. `file` is the one message act that `onSent` lets
  // through for a pending message.
  const view = open([{ id: null, temp: -1, pending: true, sender: me, type: 'file', media: { url, name: 'план.txt', size: 9 } }]);
  $('[data-act="file"]', view.list)!.click();
  await expect.poll(() => $<HTMLTextAreaElement>('.office-body textarea')?.value).toBe('План на лето');
});

test('after a move in a game, the focus stays at the game', async () => {
  const game = (board: string): Partial<Message> => ({
    type: 'game',
    media: { game: 'ttt', board, players: [1, 2], names: ['Марина', 'Лена'], turn: board === '.........' ? 0 : 1 },
  });
  const view = open([{}, game('.........'), {}]);
  updateRow(view, state.msgs.get(7)![1]);
  await expect.poll(() => $('[data-act="cell"]', view.list)).toBeTruthy();
  let answer = () => {};
  // Holds the answer to the move back, so the changed message arrives while the tapped cell is
  // still disabled and waiting.
  vi.stubGlobal('fetch', async () => {
    await new Promise<void>((go) => (answer = go));
    return Response.json({});
  });
  const cell = $('[data-act="cell"]', view.list)!;
  cell.focus();
  cell.click();
  await expect.poll(() => cell.matches(':disabled')).toBe(true);
  const moved = { ...state.msgs.get(7)![1], ...game('x........') } as Message;
  state.msgs.get(7)![1] = moved;
  // It is now the other player's turn, so the new row has no cell to take the focus, and `swapRow`
  // gives it to the bubble instead.
  updateRow(view, moved);
  answer();
  await expect.poll(() => document.activeElement?.closest<HTMLElement>('[data-id]')?.dataset.id).toBe('2');
  expect(document.activeElement!.matches('.bubble')).toBe(true);
  vi.unstubAllGlobals();
});
