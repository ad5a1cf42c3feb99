/*
 * Drives the message list in a real page with real layout and checks which rows stand in it, in
 * what order and at which pixel. `history` plays the service's side: the stubbed `fetch` reads
 * pages from it, while bus events play the frames of the socket. `open` fills it, opens the chat
 * and waits until the loaded messages are drawn, and only then does a test scroll, jump or let
 * messages arrive. Drawing and scroll corrections take effect in later frames, so positions are
 * mostly compared after `frames()` or `until()`.
 */
import '/www/styles/index.css';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Chat, Message } from '#common/types';
import { bus } from '#core/bus';
import { resolvePending } from '#core/messages/messages';
import { addPending, failPending } from '#core/messages/pending';
import { state } from '#core/state';
import { closeAllPages } from '#kit/pages';
import { startSelect } from '../menu/select';
import { openChat } from '../open';
import { type ChatView, openPages } from '../view';
import { jumpOrLoad, moved, toEnd } from './load';

/** Other tests may keep the machine busy for longer than the default timeout. */
const until = <T>(done: () => T): Promise<T> => vi.waitUntil(done) as Promise<T>;

const CHAT = 7;
/**
 * Noon in local time on 5 May, as months count from 0. Messages lie a minute apart, so ids up to
 * 719 fall on this same day.
 */
const START = new Date(2026, 4, 5, 12).getTime();

/** The chat's history on the service. */
let history: Message[] = [];
/**
 * The stub reads this at each request, so a test can lose and regain the network while a
 * conversation is open.
 */
let online = true;

/**
 * `id % 23` varies the length of the text and so the height of the rows: id 23 has only its
 * number, id 45 has 22 words more. Sender 2 is the other person, and a sender of 1 matches
 * `state.me`.
 */
const record = (id: number, sender = 2): Message => ({
  id,
  chat_id: CHAT,
  type: 'text',
  text: `№ ${id} ${'слово '.repeat(id % 23)}`,
  created_at: START + id * 60_000,
  sender: { id: sender, name: 'Лена' },
});

function answer(path: string): unknown {
  // A relative path needs a base, or `new URL` throws.
  const url = new URL(path, location.origin);
  if (!url.pathname.endsWith('/messages')) return {};
  // A missing parameter is null, and `Number(null)` is 0, so 0 stands for "not asked for". This
  // works because ids begin at 1.
  const [before, around] = ['before', 'around'].map((key) => Number(url.searchParams.get(key)));
  // The 50 messages just before the given one: `before=151` gives 101 to 150.
  if (before) return history.filter(({ id }) => id! < before).slice(-50);
  if (!around) return history.slice(-50);
  // Looks for the first id at or above the wanted one, so a deleted message still yields its
  // neighbours, without itself.
  const at = history.findIndex(({ id }) => id! >= around);
  // With 500 messages, `around=100` gives 75 to 124. Near the start the page is shorter:
  // `around=5` gives 1 to 29, and without `Math.max` the negative start would count from the end.
  return history.slice(Math.max(0, at - 25), at + 25);
}

/** Adds new messages to the history and sends their frames to this device. */
function arrive(count = 1, sender = 2): void {
  for (let i = 0; i < count; i++) {
    const message = record((history.at(-1)?.id ?? 0) + 1, sender);
    // Stored before the frame goes out, so a request that the frame sets off already finds the
    // message.
    history.push(message);
    bus.emit('ws:message', message);
  }
}

async function open(count: number, jumpTo?: number, ...more: Message[]): Promise<ChatView> {
  // Ids run from 1 to `count`. Messages in `more` need higher ids in ascending order, since
  // `answer` takes the array's order as given.
  history = [...Array.from({ length: count }, (_, i) => record(i + 1)), ...more];
  const chat: Chat = { id: CHAT, type: 'private', title: 'Лена', member: true, last_message: history.at(-1), unread: 3 };
  state.chats.set(CHAT, chat);
  await openChat(CHAT, null, { jumpTo });
  const view = openPages.get(CHAT)!;
  // Rows are drawn in steps, so an opened page may still lack some. Measuring earlier would mix
  // their arrival with what a test wants to see.
  await until(() => view.loaded && view.drawn.size === state.msgs.get(CHAT)?.length);
  // A font that loads late changes line breaks and heights, which would shift measured rows.
  await document.fonts.ready;
  await frames();
  return view;
}

/**
 * A callback of `requestAnimationFrame` runs before layout and `ResizeObserver` of the same frame.
 * Only the second frame shows what those have changed.
 */
const frames = async (count = 2): Promise<void> => {
  for (let i = 0; i < count; i++) await new Promise(requestAnimationFrame);
};

/**
 * In the order of the page. A message still being sent has no id and appears under its `temp`.
 */
const ids = (view: ChatView): number[] =>
  [...view.list.querySelectorAll<HTMLElement>('.msg')].map((row) => Number(row.dataset.id ?? row.dataset.temp));
/**
 * Neighbours must differ by exactly 1, so a gap, a duplicate and a wrong order all fail: 5, 6, 8
 * is false.
 */
const ascending = (view: ChatView): boolean => ids(view).every((id, i, all) => !i || id === all[i - 1] + 1);
/**
 * Pixels left below the visible part. `scrollTop` can be fractional while the other two are
 * rounded, so tests ask for less than 2 instead of 0.
 */
const gap = ({ scroller }: ChatView): number => scroller.scrollHeight - scroller.scrollTop - scroller.clientHeight;

/** Remembers a row in sight and returns a function that tells its position. */
function watched(view: ChatView): () => number {
  const { top, height } = view.scroller.getBoundingClientRect();
  // The point may hit a day or a space between rows. Then the first message in the list serves
  // instead.
  const row =
    document.elementFromPoint(195, top + height / 2)?.closest<HTMLElement>('.msg') ?? view.list.querySelector<HTMLElement>('.msg')!;
  const { id } = row.dataset;
  // Looks the row up by id at each call, because the list may have replaced the element since.
  return () => view.row(Number(id))!.getBoundingClientRect().top;
}

/** The list undoes a scroll step that falls into the frame of a resize. A finger would scroll on, so this does, too. */
async function scrollTo(view: ChatView, top: number): Promise<void> {
  do {
    view.scroller.scrollTop = top;
    await frames();
  } while (gap(view) < 2 && top < view.scroller.scrollTop - 2);
}

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
  state.me = { id: 1, name: 'Я' };
  document.documentElement.classList.add('no-anim');
  online = true;
  vi.stubGlobal('fetch', async (path: string) => {
    // A real `fetch` also rejects with a `TypeError` when the network fails.
    if (!online) throw new TypeError('offline');
    return Response.json(answer(path));
  });
});

afterEach(() => {
  closeAllPages();
  bus.emit('ws:chat_removed', { chat_id: CHAT });
  bus.emit('ws:chat_reload', { chat_id: CHAT });
  // Brings back the original `fetch`, however many stubs a test has put on top of each other.
  vi.unstubAllGlobals();
});

test('older pages come in above while what one reads stays in place', async () => {
  const view = await open(200);
  expect(gap(view)).toBeLessThan(2);
  // 250 is less than the 300 pixels at which `moved` requests the next page.
  await scrollTo(view, 250);
  const place = watched(view);
  const before = place();
  // `loading.page` stays set until the new rows are drawn and a frame has passed, so more rows
  // alone don't mean that the work is done.
  await until(() => ids(view).length > 50 && !view.loading.page);
  expect(place()).toBeCloseTo(before, 0);
  await frames();
  expect(place()).toBeCloseTo(before, 0);
  expect(ascending(view)).toBe(true);
});

test('a history that comes in before all this changes the ids, and whoever reads further up stays at the same message', async () => {
  const view = await open(60);
  await scrollTo(view, view.scroller.scrollHeight / 2);
  // The space after the number belongs to the match: "№ 3 " isn't found in "№ 35 ".
  const text = /№ \d+ /.exec(view.place.row?.textContent ?? '')?.[0];
  const { top } = view.place.row!.getBoundingClientRect();
  // Ids 500 to 589, from 90 minutes to one minute before `START`, hence older than the known
  // messages despite their higher ids.
  const old = Array.from({ length: 90 }, (_, i) => ({ ...record(500 + i), text: 'Давно', created_at: START - (90 - i) * 60_000 }));
  const known = history;
  // The known messages keep text, time and sender, by which `loadAnew` recognizes them, and only
  // their ids change: 35 becomes 1035.
  history = [...old, ...known.map((message) => ({ ...message, id: message.id! + 1000 }))];
  // The list still asks with an old id of one or two digits, which is translated here. Requests
  // with a new id of four digits don't match the pattern and pass unchanged.
  vi.stubGlobal('fetch', async (path: string) =>
    Response.json(answer(path.replace(/around=(\d{1,2})$/, (_, id) => `around=${Number(id) + 1000}`))),
  );
  // An import sends two such frames, and they may arrive together.
  bus.emit('ws:chat_reload', { chat_id: CHAT });
  bus.emit('ws:chat_reload', { chat_id: CHAT });
  await until(() => ids(view).every((id) => id >= 500));
  await frames();
  // The id is no longer the same, so the row is found by its text.
  const same = [...view.list.querySelectorAll<HTMLElement>('.msg')].find(({ textContent }) => textContent?.includes(text!));
  expect(same?.getBoundingClientRect().top).toBeCloseTo(top, 0);
});

test('nothing moves when rows grow, the window shrinks or messages come', async () => {
  const view = await open(60);
  await scrollTo(view, view.scroller.scrollHeight / 2);
  const place = watched(view);
  const before = place();
  const first = view.list.querySelector<HTMLElement>('.msg')!;
  // The first row is above the watched one, so its growth would push that one down if the list
  // didn't scroll along.
  first.style.paddingBottom = '300px';
  await frames();
  expect(place()).toBeCloseTo(before, 0);

  arrive(3);
  await frames();
  expect(place()).toBeCloseTo(before, 0);
  expect(view.$('.to-end .badge')!.textContent).toBe('3');

  // The on-screen keyboard pushes the messages up by its height.
  view.el.style.bottom = '300px';
  await frames();
  // The lower edge rises by 300 pixels and the messages keep their distance from it, so the row
  // moves up by just as much.
  expect(place()).toBeCloseTo(before - 300, 0);
  view.el.style.bottom = '';
  await toEnd(view);
  await frames();
  view.el.style.bottom = '300px';
  await frames();
  expect(gap(view)).toBeLessThan(2);
  // `toEnd` runs `moved`, which clears the count near the end.
  expect(view.$('.to-end .badge')!.textContent).toBe('');

  // When the window turns, the browser scrolls the list before the `ResizeObserver` runs. The timeout puts the change between two frames.
  await new Promise((next) => setTimeout(next));
  view.el.style.bottom = '100px';
  view.scroller.scrollTop -= 400;
  await frames();
  expect(gap(view)).toBeLessThan(2);
});

test('a tap on the field leads to the end when it is near', async () => {
  const view = await open(60);
  await scrollTo(view, view.scroller.scrollHeight - view.scroller.clientHeight - 300);
  // An opened conversation may already have the focus in its field. Without it, the tap is one
  // that begins to write.
  view.ta!.blur();
  view.ta!.dispatchEvent(new PointerEvent('pointerdown'));
  await until(() => gap(view) < 2);
});

test('a conversation left open stays small, and nothing of it is lost', async () => {
  const view = await open(50);
  for (let i = 0; i < 20; i++) {
    arrive(100);
    // Only one frame between bursts, so new messages come while the list is still busy with
    // earlier ones.
    await frames(1);
  }
  await frames();
  expect(ids(view).length).toBeLessThan(350);
  // 50 messages at the start and 20 times 100 more make 2050.
  expect(ids(view).at(-1)).toBe(2050);
  expect(gap(view)).toBeLessThan(2);

  // Scrolls far up and down again: rows are added and removed at both ends, without a gap.
  for (let seen = 0; seen < 400; seen++) {
    await scrollTo(view, view.scroller.scrollTop - 2000);
    if (ids(view)[0] <= 1500) break;
  }
  // From 1500 to 2050 there are more than the 350 rows allowed, so the newest ones must have been
  // removed on the way up.
  expect(ids(view)[0]).toBeLessThanOrEqual(1500);
  expect(ids(view).length).toBeLessThan(350);
  expect(ascending(view)).toBe(true);
  // `state.partial` holds the chat as long as its newest messages aren't loaded, so leaving the
  // set means the end is reached.
  for (let seen = 0; seen < 400 && state.partial.has(CHAT); seen++) await scrollTo(view, view.scroller.scrollTop + 2000);
  expect(ids(view).at(-1)).toBe(2050);
  expect(ascending(view)).toBe(true);
});

test('after a jump into the history new messages are counted, and one returns to them', async () => {
  const view = await open(500);
  await jumpOrLoad(view, 100);
  await frames();
  const row = view.row(100)!.getBoundingClientRect();
  const area = view.scroller.getBoundingClientRect();
  // Compares the middle of the row with the middle of the scroller.
  expect(Math.abs(row.top + row.height / 2 - area.top - area.height / 2)).toBeLessThan(2);
  expect(view.row(100)!.classList).toContain('flash');

  const place = watched(view);
  const before = place();
  arrive(2);
  bus.emit('resync');
  await frames();
  expect(place()).toBeCloseTo(before, 0);
  // The loaded part is 75 to 124. The new messages 501 and 502 must not be attached to it, which
  // would hide the gap between.
  expect(ids(view).at(-1)).toBeLessThan(200);
  const down = view.$('.to-end')!;
  expect([down.textContent, down.ariaLabel]).toEqual(['2', 'Вниз, новых сообщений: 2']);
  // While the newest part isn't loaded, `moved` marks nothing as read, even at the lower end of
  // the list.
  expect(state.chats.get(CHAT)!.last_read_id ?? 0).toBe(0);

  // The button hides at the end, so the focus goes to the newest message.
  down.focus();
  down.click();
  await until(() => view.row(502)?.contains(document.activeElement));
  await frames();
  expect(gap(view)).toBeLessThan(2);
  expect(ascending(view)).toBe(true);
  await until(() => state.chats.get(CHAT)!.last_read_id === 502);
});

test('whoever reads further up has not read what comes below, and finds it counted afterwards', async () => {
  const view = await open(120);
  await until(() => state.chats.get(CHAT)!.last_read_id === 120);
  await scrollTo(view, 400);
  arrive(2);
  view.reading.leave();
  // Still 120 and not 122: leaving must not count the two messages below as read.
  expect(state.chats.get(CHAT)!.last_read_id).toBe(120);
  const asked: string[] = [];
  vi.stubGlobal('fetch', async (path: string) => {
    asked.push(path);
    return Response.json(answer(path));
  });
  view.entry.close(true);
  // The ending of the path tells a request for the chat itself from one for its messages.
  await until(() => asked.some((path) => path.endsWith(`/api/chats/${CHAT}`)));
});

test('the message that one was led to stays in the middle while those around it grow', async () => {
  const view = await open(200);
  await jumpOrLoad(view, 60);
  await until(() => view.drawn.size === state.msgs.get(CHAT)?.length);
  const at = () => view.row(60)!.getBoundingClientRect().top;
  const before = at();
  // One row above the target and two below it grow, so keeping only the distance to either edge of
  // the list wouldn't be enough.
  for (const id of [59, 61, 62]) view.row(id)!.style.height = '300px';
  await frames(3);
  expect(Math.abs(at() - before)).toBeLessThan(2);
});

test('a jump to a message a little above the loaded ones finds its row at once', async () => {
  const view = await open(500);
  await jumpOrLoad(view, 430);
  // Checked without waiting for a frame: `jumpOrLoad` doesn't wait for `renderSteps`, so the
  // target's row has to be in its first step.
  expect(view.row(430)!.classList).toContain('flash');
  expect(document.querySelector('.toast')).toBeNull();
  await until(() => view.drawn.size === state.msgs.get(CHAT)?.length);
  // The page around 430 covers 405 to 454 and overlaps the loaded 451 to 500. A message drawn
  // twice would show here.
  expect(ascending(view)).toBe(true);
});

test('what one sends from within the history leads to the newest message', async () => {
  const view = await open(500, 100);
  await until(() => view.row(100));
  const copy = addPending(CHAT, { type: 'text', text: 'Я здесь' });
  await until(() => view.row(500));
  await frames();
  // The copy has no id yet and stands below the newest message of the service.
  expect(ids(view).slice(-2)).toEqual([500, copy.temp]);
  failPending(CHAT, copy.temp!);
  expect(gap(view)).toBeLessThan(2);
});

test("a bot's keyboard is there with its message, also after a break, and stays while one reads the history", async () => {
  const keys = () => view.$('.c-keys')?.textContent;
  const ask = (id: number, text: string): Message => ({
    ...record(id),
    sender: { id: 5, name: 'Бот', is_bot: true },
    reply_markup: { keyboard: [[{ text }]] },
  });
  const view = await open(300, undefined, ask(301, 'Да'));
  await until(() => keys() === 'Да');
  // Goes only into the history, without a frame, like a message that came during a break. The list
  // can learn of it only by asking again.
  history.push(ask(302, 'Нет'));
  bus.emit('resync');
  await until(() => keys() === 'Нет');
  await jumpOrLoad(view, 100);
  bus.emit('resync');
  await frames();
  // The part around 100 doesn't contain message 302, yet its keyboard has to stay.
  expect(keys()).toBe('Нет');
});

test('who asks for a deleted message stays where they are', async () => {
  const answering = (id: number, to: number): Message => ({ ...record(id), reply_to: { id: to, sender_name: 'Лена', text: 'Что?' } });
  // 299 is among the loaded messages 253 to 302, and 100 is not, so the second quote needs a
  // request.
  const view = await open(300, undefined, answering(301, 299), answering(302, 100));
  const [near, far] = view.list.querySelectorAll<HTMLElement>('.m-reply');
  const said = () => document.querySelector('.toast')?.textContent;
  const place = watched(view);
  const before = place();

  bus.emit('ws:message_edit', { ...record(299), text: 'Который час?' });
  // The edit of 299 draws the answering row 301 anew, because the quote shows the edited text.
  expect(near.isConnected).toBe(false);
  expect(view.row(301)!.textContent).toContain('Который час?');

  // No frame tells the device of the deletion. The page around 100 comes back without it, and
  // `jumpOrLoad` then shows the toast before it draws anything.
  history = history.filter(({ id }) => id !== 100);
  far.click();
  await until(said);
  expect(said()).toBe('Сообщение удалено');
  expect(place()).toBeCloseTo(before, 0);
  expect(ids(view).at(-1)).toBe(302);
});

test('what others write is read out, of a burst only how much it was', async () => {
  await open(10);
  const said = () => document.querySelector('[role="log"]')!.textContent;
  arrive(4);
  expect(said()).toContain('Лена: № 11');
  // The first of the four is read in full, which leaves three for the summary.
  await until(() => said() === 'Ещё 3 сообщения');
});

test('of two jumps the later one counts, whichever answer comes first', async () => {
  const view = await open(500);
  // Keeps the stub of `beforeEach`. Calling `window.fetch` inside the new one would call itself.
  const { fetch } = window;
  let arrive = () => {};
  vi.stubGlobal('fetch', async (path: string) => {
    // Holds back the first jump's answer until the local `arrive` is called, which hides the
    // helper of the same name in this test.
    if (path.includes('around=100')) await new Promise<void>((go) => (arrive = go));
    return fetch(path);
  });
  const slow = jumpOrLoad(view, 100);
  await jumpOrLoad(view, 300);
  const place = watched(view);
  const before = place();
  arrive();
  // The older jump finds `current()` false: it shows no toast, and goes on only if its message is
  // in the loaded part.
  await slow;
  await frames();
  expect(document.querySelector('.toast')).toBeNull();
  expect(place()).toBeCloseTo(before, 0);
});

test('what was picked stays picked when the list goes elsewhere', async () => {
  const view = await open(500, 100);
  await until(() => view.row(100));
  const { fetch } = window;
  const asked: unknown[] = [];
  vi.stubGlobal('fetch', (path: string, init: RequestInit) => {
    if (path.endsWith('/delete-check')) asked.push(JSON.parse(String(init.body)));
    return fetch(path, init);
  });
  startSelect(view, 100);
  startSelect(view, 99);
  // Replaces the part of the history with the two picked rows, so the selection has to live on
  // without them.
  await toEnd(view);
  await until(() => view.row(500));
  view.$('.select-bar [data-act="delete"]')!.click();
  await until(() => asked.length);
  // Picked as 100 and then 99, but sent in ascending order.
  expect(asked).toEqual([{ ids: [99, 100] }]);
});

test('one row for a message, and the order of the service, whichever comes first', async () => {
  const view = await open(10);
  const [first, second] = ['Раз', 'Два'].map((text) => addPending(CHAT, { type: 'text', text }));
  arrive(1);
  // Messages still on their way stay below whatever arrives from others.
  expect(ids(view).slice(-3)).toEqual([11, first.temp, second.temp]);

  const sent = (id: number, text: string): Message => ({ ...record(id, 1), text });
  // For the first message the frame comes before `resolvePending`, for the second after it. Their
  // ids are crossed as well, 13 and 12, so the rows must also change places.
  bus.emit('ws:message', sent(13, 'Раз'));
  resolvePending(first.temp!, sent(13, 'Раз'));
  resolvePending(second.temp!, sent(12, 'Два'));
  bus.emit('ws:message', sent(12, 'Два'));
  expect(ids(view).slice(-3)).toEqual([11, 12, 13]);
});

test('the first message of a conversation takes the place of the greeting', async () => {
  history = [];
  state.chats.set(CHAT, { id: CHAT, type: 'private', title: 'Лена', member: true });
  await openChat(CHAT);
  const view = openPages.get(CHAT)!;
  await until(() => view.$('.empty'));
  const copy = addPending(CHAT, { type: 'text', text: 'Раз' });
  const sent = { ...record(1, 1), text: 'Раз' };
  bus.emit('ws:message', sent);
  resolvePending(copy.temp!, sent);
  // The exact list of children shows that the greeting is gone and that frame and copy have become
  // a single row.
  expect([...view.list.children].map(({ className }) => className)).toEqual(['day', 'msg out first last']);
});

test('a day stands before its first message, whatever comes and goes', async () => {
  const view = await open(3);
  // Turns the list into a string, with a stroke for a day and an "o" for another row: three
  // messages, then two of the next day, give "|ooo|oo".
  const days = () => [...view.list.children].map((row) => (row.matches('.day') ? '|' : 'o')).join('');
  const tomorrow = { ...record(4), created_at: START + 24 * 3_600_000 };
  bus.emit('ws:message', tomorrow);
  bus.emit('ws:message', { ...tomorrow, id: 5 });
  expect(days()).toBe('|ooo|oo');
  for (const id of [4, 5]) bus.emit('ws:message_delete', { chat_id: CHAT, id });
  // A day without messages has to go along with its last one.
  await until(() => days() === '|ooo');
  for (const id of [1, 2, 3]) bus.emit('ws:message_delete', { chat_id: CHAT, id });
  await until(() => view.$('.empty'));
});

test('at midnight the days change their names', async () => {
  // Registered before the clock is replaced, so the real one returns even when the test fails.
  onTestFinished(() => void vi.useRealTimers());
  // Only `Date` is replaced. Timers and frames run on, which `until` and `frames` depend on.
  vi.useFakeTimers({ toFake: ['Date'], now: START });
  const view = await open(3);
  expect(view.$('.day')!.textContent).toBe('Сегодня');
  vi.setSystemTime(START + 24 * 3_600_000);
  // Setting the clock triggers nothing by itself, so the test sends the tick.
  bus.emit('minute');
  expect(view.$('.day')!.textContent).toBe('Вчера');
});

test('without a connection the local messages show, and come up to date with it', async () => {
  const view = await open(80);
  view.entry.close(true);
  online = false;
  await openChat(CHAT, null, { jumpTo: 79 });
  const again = openPages.get(CHAT)!;
  // The request fails, but `loadList` still jumps when the target is among the messages on the
  // device.
  await until(() => again.row(79)?.classList.contains('flash'));
  online = true;
  history.push(record(81));
  bus.emit('resync');
  await until(() => again.row(81));
});

test('who comes for an old message has not read the newest ones while it loads', async () => {
  const first = await open(120);
  first.entry.close(true);
  state.chats.get(CHAT)!.unread = 3;
  const around = new Promise<void>((go) => {
    vi.stubGlobal('fetch', async (path: string) => {
      // Tells that the request was made and then never answers, so the conversation stays in the
      // state of loading.
      if (path.includes('around=')) return new Promise<Response>(() => go());
      return Response.json(answer(path));
    });
  });
  void openChat(CHAT, null, { jumpTo: 5 });
  await around;
  const view = (await until(() => openPages.get(CHAT)))!;
  // Stands for a scroll step during loading, which must not mark the newest messages as read.
  moved(view);
  view.reading.leave();
  expect(state.chats.get(CHAT)?.unread).toBe(3);
});

test('what did not load is said until it does, whatever one writes meanwhile', async () => {
  state.chats.set(CHAT, { id: CHAT, type: 'private', title: 'Лена', member: true });
  history = [record(1)];
  online = false;
  await openChat(CHAT);
  const view = openPages.get(CHAT)!;
  const notice = () => view.el.querySelector('.unloaded')!.checkVisibility();
  await until(notice);
  const { temp } = addPending(CHAT, { type: 'text', text: 'Привет' });
  // An own message in the list doesn't mean that the history has loaded, so the notice stays above
  // it.
  expect([notice(), ids(view)]).toEqual([true, [temp]]);
  bus.emit('resync');
  online = true;
  view.el.querySelector<HTMLElement>('.unloaded .btn')!.click();
  await until(() => view.row(1));
  expect([notice(), ids(view)]).toEqual([false, [1, temp]]);
  failPending(CHAT, temp!);
});

test('closed conversations leave nothing behind', async () => {
  const view = await open(60);
  // The first conversation is closed before counting, so elements that are created once and kept
  // belong to the starting number.
  view.entry.close(true);
  const count = () => document.querySelectorAll('*').length;
  const before = count();
  for (let i = 0; i < 20; i++) {
    await openChat(CHAT);
    openPages.get(CHAT)!.entry.close(true);
  }
  expect(count()).toBe(before);
  expect(openPages.size).toBe(0);
  expect(state.openChat).toBe(null);
});
