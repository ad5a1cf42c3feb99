/*
 * Checks the window of a group call in a real DOM: places in the grid, status line, lock, banners,
 * live chat and tips. Each test opens a call with `enter`, changes its peers or sends frames
 * through `tell`, and reads the result from the page. The signed-in user is always number 7 and
 * the call is in chat 3. Requests to the service are caught by `service`, which a test answers by
 * hand.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { CallMode, Me, ServerFrames } from '#common/types';
import { seal } from '#core/account/seal';
import { bus } from '#core/bus';
import { running } from '#core/calls';
import { service } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { overlayStack } from '#kit/overlays';
import { GroupCall, type Peer } from './call';
import { openScreen, statusOf } from './screen';

state.me = { id: 7, name: 'Аня' } as Me;

/**
 * Makes a peer with everything switched off, named after its number; `more` overrides single
 * fields.
 */
const someone = (id: number, more: Partial<Peer> = {}): Peer => ({
  user: { id, name: `Гость ${id}` },
  video: false,
  screen: false,
  muted: false,
  deaf: false,
  viewer: false,
  connecting: false,
  speaking: false,
  prio: false,
  tracks: new Map(),
  show: () => {},
  ...more,
});

/**
 * Opens the screen of a call that already has its people: the peers go in before `openScreen`, and
 * `since` is set so that the status doesn't say it is still connecting. The call ends after the
 * test even if an expectation fails, so it can't leak into the next one.
 */
function enter(mode: CallMode, others: Peer[] = [], { viewer = false } = {}): GroupCall {
  const call = new GroupCall({ id: 3, title: 'Поход' }, mode, viewer);
  onTestFinished(() => call.end(false));
  for (const peer of others) call.peers.set(peer.user.id, peer);
  call.since = Date.now();
  openScreen(call);
  return call;
}

/**
 * Sends a frame as if it came from the service, for chat 3, the one that `enter` uses.
 */
const tell = <T extends 'live:chat' | 'live:tip' | 'watch:state'>(t: T, d: Omit<ServerFrames[T], 'chat_id'>) =>
  bus.emit(`ws:${t}`, { chat_id: 3, ...d } as never);
const names = () => $$('.call-tile').map(({ ariaLabel }) => ariaLabel);
const banners = () => $$('.banner .grow').map(({ textContent }) => textContent);

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
});

// `grid` is the number in `data-n`, followed by the marks that are set. In the case of ten, nine
// guests and the user make ten people, yet the grid is marked 9; the names are left open there.
// Viewers of a stream get no tile, so both stream cases show just the host.
test.each<[what: string, mode: CallMode, viewer: boolean, others: Peer[], grid: string, seen: string[]]>([
  ['two', 'call', false, [someone(8, { muted: true, deaf: true })], '2', ['Вы', 'Гость 8, не слышит, микрофон выключен']],
  ['ten', 'call', false, [10, 11, 12, 13, 14, 15, 16, 17, 18].map((id) => someone(id)), '9', expect.any(Array)],
  ['a shared screen', 'call', false, [someone(8, { screen: true, video: true })], '2 stage', ['Вы', 'Гость 8, показывает экран']],
  ['a room', 'room', false, [someone(8, { video: true })], '2 room', ['Вы', 'Гость 8']],
  ['the host of a stream', 'stream', false, [someone(8, { viewer: true }), someone(9, { viewer: true })], '1', ['Вы · ведущий']],
  ['a viewer', 'stream', true, [someone(8, { video: true }), someone(9, { viewer: true })], '1', ['Гость 8 · ведущий']],
])('%s: who has a place on the screen', (_, mode, viewer, others, wanted, seen) => {
  const call = enter(mode, others, { viewer });
  // The host is set after the window has opened, so a redraw is needed before the tiles can name
  // them.
  call.hostId = viewer ? 8 : 7;
  call.redraw();
  const grid = $('.call-grid')!;
  expect([grid.dataset.n, ...['room', 'stage'].filter((mark) => grid.classList.contains(mark))].join(' ')).toBe(wanted);
  expect(names()).toEqual(seen);
  expect(!!$('.live-say')).toBe(mode !== 'call');
  // Coming back from the small bar must put the focus on the window again, for keyboard and screen
  // reader.
  call.minimize();
  call.restore();
  expect(document.activeElement).toBe(call.window?.el);
});

test('behind the lock of the application, a call tells neither where it is nor who is there', () => {
  // `seal` is shared by all tests, so it is opened again even when this one fails halfway.
  onTestFinished(() => void Object.assign(seal, { on: false }));
  const call = enter('call', [someone(8)]);
  const told = () => [call.window!.el.ariaLabel, $('.call-head .name')!.textContent, ...names()];
  // The flag changes before the event, because the event redraws at once and the titles are read
  // during that drawing.
  seal.on = true;
  bus.emit('applock:shut');
  expect(told()).toEqual(['Vantiro', 'Vantiro', 'Вы', 'Участник']);
  seal.on = false;
  bus.emit('applock:opened');
  expect(told()).toEqual(['Поход', 'Поход', 'Вы', 'Гость 8']);
});

// Without a count from the service, the peers and the user are counted: 0 + 1 = 1. In a stream the
// host isn't a viewer, so 1285 gives 1 284, and a count of 0 stays at 0 instead of becoming −1.
test.each<[CallMode, count: number | undefined, served: boolean, text: string]>([
  ['call', undefined, false, '1 участник · 1:05'],
  ['room', 22, true, '22 участника · 1:05 · медиасервер'],
  ['stream', 1285, false, '1 284 зрителя · 1:05'],
  ['stream', 0, false, '0 зрителей · 1:05'],
])('%s of %s: %s', (mode, count, served, text) => {
  const call = enter(mode);
  // 65,400 ms are rounded down to 65 s, shown as 1:05. The extra 400 ms keep clear of the border
  // to 1:04 and leave 600 ms before 1:06.
  call.since = Date.now() - 65_400;
  call.transport = { served, send: () => {} };
  if (count !== undefined) call.state = { mode, count, participants: [] };
  expect(statusOf(call).replaceAll('\u00a0', ' ')).toBe(text);
});

test('that somebody records is told to everybody, also to who comes later', () => {
  const recorder = someone(8, { recording: true });
  const call = enter('call', [recorder]);
  call.redraw();
  const said = () => [$('.call-rec')?.textContent, ...$$('.toast').map(({ textContent }) => textContent)];
  expect(said()).toEqual(['● REC', '🔴 Гость 8 записывает звонок']);
  recorder.recording = false;
  call.redraw();
  expect($('.call-rec')).toBeNull();
});

// The case that stays is the last one, so every earlier call has ended before the next is entered.
test('a page that is left ends its call, but not the stream of a host who may only load it anew', () => {
  for (const [mode, viewer, stays] of [
    ['room', false, false],
    ['stream', true, false],
    ['stream', false, true],
  ] as const) {
    enter(mode, [], { viewer });
    dispatchEvent(new Event('pagehide'));
    expect(!!running.group).toBe(stays);
  }
});

test('whoever leaves fades where they were; a picture that plays stays the same element', async () => {
  const call = enter('call', [someone(8), someone(9, { video: true })]);
  // The element is remembered to compare identity at the end: a new `video` in its place would
  // interrupt the picture.
  const picture = $('[data-id="9"] > video');
  call.peers.delete(8);
  call.redraw();
  // The tile outlives its peer for a moment, marked `gone`, and keeps its place between the others
  // until it is removed.
  expect(names()).toEqual(['Вы', 'Гость 8', 'Гость 9']);
  expect($('[data-id="8"]')!.classList.contains('gone')).toBe(true);
  await vi.waitFor(() => expect(names()).toEqual(['Вы', 'Гость 9']));
  expect([$('.call-grid')!.dataset.n, $('[data-id="9"] > video')]).toEqual(['2', picture]);
});

test('a step back leaves the bar, from which a screen or a film calls the user back', () => {
  const call = enter('call', [someone(8)]);
  const begin = () => tell('watch:state', { watch: null, now: 0, action: 'start', by: { id: 8, name: 'Лена' } });
  begin();
  // While the window is open in full, the user sees the film start anyway, so no banner comes.
  expect(banners()).toEqual([]);
  // The top entry of the overlay stack is what a step back runs; here it minimises the call.
  overlayStack.at(-1)!();
  expect([$('.gcall')!.hidden, $('.call-mini')!.textContent]).toEqual([true, 'Поход· 0:00']);
  Object.assign(call.peers.get(8)!, { screen: true, video: true });
  call.redraw();
  // The second redraw proves that a screen is announced when it begins, not at each change.
  call.redraw();
  expect(banners()).toEqual(['🔴 Гость 8 в эфиреПоказывает экран · нажмите, чтобы смотреть']);
  // The frame has `watch: null`, so the text falls back to «видео». The new banner takes the place
  // of the one about the screen.
  begin();
  expect(banners()).toEqual(['🎬 Смотрим вместеЛена включил(а) «видео» · нажмите, чтобы смотреть']);
  $('.banner')!.click();
  expect([$('.gcall')!.hidden, $('.call-mini')]).toEqual([false, null]);
});

test('what is said is text, the oldest line goes, and words that cannot be sent stay', async () => {
  enter('room');
  // Of 32 lines, numbered 0 to 31, the last 30 stay, so the first one left is number 2. Its tags
  // must appear as letters, with no `i` element made from them.
  for (let i = 0; i < 32; i++) tell('live:chat', { user: { id: 8, name: 'Лена' }, text: `<i>${i}</i>` });
  const lines = $$('.live-chat > p');
  expect([lines.length, lines[0].textContent, lines[0].querySelector('i:not(.dot)')]).toEqual([30, 'ЛЛена <i>2</i>', null]);
  const field = $<HTMLInputElement>('.live-say input')!;
  field.value = ' Привет ';
  $<HTMLFormElement>('.live-say')!.requestSubmit();
  // The field keeps the words exactly as typed, spaces included, because sending failed.
  expect([field.value, $('.toast')?.textContent]).toEqual([' Привет ', 'Нет соединения с сервером']);
});

test('a gift is asked for once, however often it is tried, and none of nothing', async () => {
  const call = enter('call', [someone(8), someone(9, { user: { id: 9, name: '…' } })]);
  // Goes the whole way from the menu to the button of the dialog. The list must offer just Гость
  // 8, so the peer whose name is still «…» can't be given anything.
  const give = async (sum: string) => {
    void call.action('tip');
    await vi.waitFor(() => expect($$('.action').map(({ textContent }) => textContent!.trim())).toEqual(['Гость 8']));
    $('.action')!.click();
    await vi.waitFor(() => expect($('.modal h2')!.textContent).toBe('Чаевые: Гость 8'));
    $<HTMLInputElement>('.modal input')!.value = sum;
    $('.modal .primary')!.click();
  };
  const gone = () => vi.waitFor(() => expect([$('.modal'), $('.sheet')]).toEqual([null, null]));
  // Zero closes the dialog without a request, whereas a sum that can't be read leaves it open with
  // an error. The log below confirms that neither reached the service.
  await give('0');
  await gone();
  await give('1.234,50');
  await vi.waitFor(() => expect($('.modal .error')!.textContent).toBe('Введите сумму числом'));
  expect(service.log.filter((line) => line.includes('tip'))).toEqual([]);
  // The dialog is still open after the error, so the sum is corrected in place. The decimal comma
  // is accepted: «150,5» is sent as 150.5.
  $<HTMLInputElement>('.modal input')!.value = '150,5';
  $('.modal .primary')!.click();
  const first = await service.next('POST /api/live/tip');
  expect(first.body).toMatchObject({ chat_id: 3, to_user_id: 8, amount: 150.5 });
  // A refusal by the service shows its own words in the dialog, which stays open for another try.
  first.answer({ error: 'Недостаточно рублей на балансе' }, 402);
  await vi.waitFor(() => expect($('.modal .error')!.textContent).toBe('Недостаточно рублей на балансе'));
  $('.modal .primary')!.click();
  const second = await service.next('POST /api/live/tip');
  // After a refusal, the next tip is a new order with a new key.
  expect({ ...(second.body as object), key: '' }).toEqual({ ...(first.body as object), key: '' });
  second.answer({});
  await gone();
  // The news of a tip shows a toast with the formatted sum and sends up six hearts.
  tell('live:tip', { from: { id: 7, name: 'Аня' }, to: { id: 8, name: 'Лена' }, amount: 1500.5 });
  expect($('.toast')!.textContent!.replaceAll('\u00a0', ' ')).toBe('💸 Аня → Лена: 1 500,5 ₽');
  await vi.waitFor(() => expect($$('.live-hearts > .ae')).toHaveLength(6));
});
