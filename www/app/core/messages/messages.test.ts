/*
 * Drives a chat's message list through page requests, realtime frames, broken connections and
 * deletions, and checks which messages remain. A test takes a request with `service.next`, lets
 * something happen, and answers it afterwards, so the order of events is set by the test and not
 * by timing. Frames are put on the bus directly, while breaks go through the socket. The loaded
 * lists and their reaches outlive a test, so each test gets a chat with a new id, which the
 * helpers read at the moment they are called. Lists are compared as runs of ids, such as `101–200
 * pending`.
 */
import '../standin';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Message } from '#common/types';
import { bus } from '../bus';
import { upsertChat } from '../chats/chats';
import { openTopics } from '../chats/opentopics';
import { readChat } from '../chats/reading';
import { socket } from '../net/socket';
import { type Asked, Line, service, until } from '../standin';
import { state } from '../state';
import { loadAround, loadMessages, loadNewer, PAGE, prefetchMessages, renewMessages } from './history';
import { dropMessages, editMessage } from './loaded';
import { resolvePending } from './messages';
import { addPending } from './pending';

/** Each test has a chat of its own. */
let chat = 0;
const ME = { id: 1, name: 'Я' };
const LENA = { id: 2, name: 'Лена' };

/**
 * The id also serves as text and time, so a message built twice is equal to itself, and a renewal
 * finds a difference only where a test has made one.
 */
const message = (id: number, fields: Partial<Message> = {}): Message => ({
  id,
  chat_id: chat,
  type: 'text',
  text: `${id}`,
  created_at: id,
  sender: LENA,
  ...fields,
});
const messages = (ids: number[]): Message[] => ids.map((id) => message(id));
const range = (from: number, to: number): number[] => Array.from({ length: to - from + 1 }, (_, at) => from + at);
const page = (from: number, to: number): Message[] => messages(range(from, to));

const shown = (): (number | null)[] => state.msgs.get(chat)?.map(({ id }) => id) ?? [];
/**
 * Writes the list as runs of consecutive ids, so a hole shows as a break: 101 to 200 without 160
 * gives `101–159 161–200`. A pending copy has the id null and gives the word `pending`.
 */
const brief = (): string =>
  shown()
    .reduce<string[][]>((runs, id, at, all) => {
      // The second place of a run is overwritten by each following id, so it ends up with the last
      // one. A run of a single message keeps one place and has no dash.
      if (id && at && id === (all[at - 1] ?? 0) + 1) runs.at(-1)![1] = String(id);
      else runs.push([String(id ?? 'pending')]);
      return runs;
    }, [])
    .map((run) => run.join('–'))
    .join(' ');

const arrive = (id: number, fields?: Partial<Message>) => bus.emit('ws:message', message(id, fields));

/**
 * The parameter is ignored. It lets a caller write `reconnect(own(300))`, where the argument is
 * evaluated first, so the answer to the send is handled before the line closes.
 */
async function reconnect(_before?: unknown): Promise<void> {
  Line.last.close();
  // The loss has to be noticed before a new line is opened and accepted.
  await until(() => expect(socket.connected).toBe(false));
  socket.reconnectNow();
  Line.last.accept();
}

/** Loads the newest page. `meanwhile` runs while the request is on its way. */
async function newest(page: Message[], meanwhile?: () => unknown, stay = false): Promise<void> {
  const loading = loadMessages(chat, undefined, () => stay);
  const asked = await service.next(`GET /api/chats/${chat}/messages`);
  // The request is on its way here, so its flight is registered and collects arrivals, edits and
  // deletions. Had the answer been given first, there would be no flight left to note them.
  await meanwhile?.();
  asked.answer(page);
  await loading;
}

beforeEach(async () => {
  // Answers the requests that no test is about. For other paths it returns undefined, and the
  // tests take those with `service.next`. Setting it here also undoes what a test has put in its
  // place.
  service.always = ({ path }: Asked) => (path === '/api/chats' ? [] : /\/read$/.test(path) ? {} : undefined);
  state.me = ME;
  state.openChat = null;
  chat++;
  if (!socket.connected) {
    socket.open();
    Line.last.accept();
  }
  await until(() => expect(state.chatsLoaded).toBe(true));
  // The last message 200 is the chat's newest known id, against which a part of the history is
  // measured to see whether it reaches the end.
  upsertChat({ id: chat, type: 'group', title: 'Дача', member: true, unread: 0, last_read_id: 0, last_message: message(200) });
});

interface Situation {
  /** The first and last message that were loaded over the first connection. */
  loaded?: [number, number];
  /** Runs before the newest page is asked for. */
  before?: () => unknown;
  meanwhile?: () => unknown;
  /**
   * Ids and not messages, because the table is built while `chat` is still 0. The messages are
   * made inside the test, when the chat has its id.
   */
  page: number[];
  /** Whether the user reads further up. */
  stay?: boolean;
  /**
   * The expected list without the pending copy, which the test adds itself when something was
   * loaded. An empty text means that nothing is left, not even that copy.
   */
  list: string;
  partial?: boolean;
}

/**
 * Stands for the answer to an own send. No pending copy of these tests goes by the number 0, so
 * the waiting one stays in the list.
 */
const own = (id: number) => resolvePending(0, message(id, { sender: ME }));

/**
 * Loads two pages that touch: with the defaults 151–200, then 101–150 as the page before 151. Both
 * hold 50 messages, so neither counts as the start of the history.
 */
async function load(from = 101, to = 200): Promise<void> {
  await newest(page(to - PAGE + 1, to));
  const older = loadMessages(chat, to - PAGE + 1);
  (await service.next('GET')).answer(page(from, to - PAGE));
  await older;
}

// The first id of a full page decides. With 101–200 loaded, a page from 181 starts at or before
// 200, so the messages below 181 stay and the list is 101–230. A page from 251 leaves a gap and
// replaces the list. The page without 160 runs from 150 to have 50 entries again. The one with 30
// entries isn't full, so it is the whole history and nothing older stays.
test.each<[string, Situation]>([
  ['nothing was loaded', { page: range(151, 200), list: '151–200' }],
  ['a message is gone', { loaded: [101, 200], page: range(150, 200).filter((id) => id !== 160), list: '101–159 161–200' }],
  ['the page is the whole history', { loaded: [101, 200], page: range(171, 200), list: '171–200' }],
  ['after a break the page meets the list', { loaded: [101, 200], before: reconnect, page: range(181, 230), list: '101–230' }],
  ['after a break there is a gap', { loaded: [101, 200], before: reconnect, page: range(251, 300), list: '251–300' }],
  [
    'what comes after the break is no proof that the ranges meet',
    { loaded: [101, 200], before: () => reconnect().then(() => arrive(300)), page: range(251, 300), list: '251–300' },
  ],
  [
    'nor is the answer to an own send while the connection was dead unnoticed',
    { loaded: [101, 200], before: () => reconnect(own(300)), page: range(251, 300), list: '251–300' },
  ],
  [
    'a reader further up stays, and the list ends before the gap',
    {
      loaded: [101, 200],
      // The list is solid up to 200, and 300 came over the new connection. `endAt` keeps ids up to
      // 200, so 300 can't stay behind the gap.
      before: () => reconnect().then(() => arrive(300)),
      page: range(251, 300),
      stay: true,
      list: '101–200',
      partial: true,
    },
  ],
  ['a message arrives meanwhile', { loaded: [101, 200], meanwhile: () => arrive(201), page: range(151, 200), list: '101–201' }],
  ['a message arrives before anything is loaded', { meanwhile: () => arrive(201), page: range(151, 200), list: '151–201' }],
  [
    'a message is deleted meanwhile',
    { meanwhile: () => bus.emit('ws:message_delete', { chat_id: chat, id: 160 }), page: range(151, 200), list: '151–159 161–200' },
  ],
  [
    'the history is replaced meanwhile',
    { loaded: [101, 200], meanwhile: () => bus.emit('ws:chat_reload', { chat_id: chat }), page: range(151, 200), list: '' },
  ],
])('the newest page: %s', async (_, { loaded, before, meanwhile, page: answer, stay, list, partial = false }) => {
  if (loaded) {
    await load(...loaded);
    // Each merge replaces the list, so this copy shows that `setMessages` puts the waiting
    // messages back at the end.
    addPending(chat, { type: 'text', text: 'ещё не отправлено' });
    expect(brief()).toBe(`${loaded.join('–')} pending`);
  }
  await before?.();
  await newest(messages(answer), meanwhile, stay);
  expect(brief()).toBe(loaded && list ? `${list} pending` : list);
  expect(state.partial.has(chat)).toBe(partial);
});

test('a list around an old message follows the chat again once it has reached the end', async () => {
  await load();
  const around = loadAround(chat, 50);
  (await service.next('GET')).answer(page(26, 75));
  await around;
  // The list ends at 75. Adding 201 would hide the hole between them, so it counts as unread but
  // isn't shown, and `readChat` must not mark it as read.
  arrive(201);
  expect(brief()).toBe('26–75');
  readChat(chat);
  expect(state.chats.get(chat)).toMatchObject({ unread: 1, last_read_id: 0 });

  const newer = loadNewer(chat);
  (await service.next(`GET /api/chats/${chat}/messages?around=75`)).answer(page(50, 100));
  await newer;
  expect(state.partial.has(chat)).toBe(true);
  const last = loadNewer(chat);
  const asked = await service.next('GET');
  // This comes after the request, so the page to 201 lacks it. The page reaches the newest id
  // known at the request, so the list follows the chat again, and 202 is joined from the flight.
  arrive(202);
  asked.answer(page(76, 201));
  await last;
  expect(brief()).toBe('26–202');
  arrive(203);
  expect(brief()).toBe('26–203');
  readChat(chat);
  expect(state.chats.get(chat)).toMatchObject({ unread: 0, last_read_id: 203 });
});

test('in a chat that the realtime channel tells nothing of, the part around an old message is never taken for its end', async () => {
  upsertChat({ id: chat, member: false });
  const around = loadAround(chat, 190);
  (await service.next('GET')).answer(page(151, 200));
  await around;
  // The page ends with 200, the chat's last known message, and yet the list stays partial, since
  // for a non-member that id proves nothing.
  expect(state.partial.has(chat)).toBe(true);
  const newer = loadNewer(chat);
  (await service.next('GET')).answer(page(151, 200));
  await newer;
  // The second page brought nothing newer than 200, and that alone marks the end here.
  expect(state.partial.has(chat)).toBe(false);
});

test('a page overtakes the frames of many messages, and the connection breaks before the rest of them', async () => {
  await newest(page(251, 300));
  // These are older than the loaded page. Inserting them would leave 203–250 missing in a list
  // that counts as having no hole.
  arrive(201);
  arrive(202);
  expect(brief()).toBe('251–300');
});

test('a jump is not undone by the answer to an earlier request', async () => {
  await load();
  await reconnect();
  const refresh = loadMessages(chat);
  const asked = await service.next('GET');
  const around = loadAround(chat, 50);
  (await service.next('GET')).answer(page(26, 75));
  await around;
  // The jump has the higher request number, and its answer has already set `asked` in the reach.
  // `mergeNewest` sees that and drops this page.
  asked.answer(page(251, 300));
  await refresh;
  expect(brief()).toBe('26–75');
});

test('an answer from before a break is not the last word', async () => {
  await load();
  const around = loadAround(chat, 50);
  (await service.next('GET')).answer(page(26, 75));
  await around;
  const toEnd = loadMessages(chat);
  const asked = await service.next('GET');
  await reconnect();
  const edited = { ...message(170), text: 'новое' };
  // The late answer sets off two requests: a renewal with `before=` and another newest page. The
  // renewal is answered here, which leaves the newest page as the one that `service.next` takes.
  service.always = ({ path }) => (path.includes('before=') ? [...page(151, 169), edited, ...page(171, 200)] : undefined);
  asked.answer(page(151, 200));
  (await service.next('GET')).answer(page(181, 230));
  await toEnd;
  expect(brief()).toBe('151–230');
  // `loadMessages` doesn't wait for the renewal, so the edit may show up after `toEnd` has
  // settled.
  await until(() => expect(state.msgs.get(chat)?.find(({ id }) => id === 170)?.text).toBe('новое'));
});

test('loading ahead of time leaves the open conversation alone', async () => {
  state.openChat = chat;
  await prefetchMessages(1);
  expect(service.count(`GET /api/chats/${chat}/messages`)).toBe(0);
});

test('a newest page that got lost is asked for again while the channel stands', async () => {
  await load();
  const again = vi.fn();
  const off = bus.on('resync', again);
  // The clock is replaced before the request fails, so that the wait for the next attempt runs on
  // it. The empty `catch` is needed because the caller still gets the failure.
  vi.useFakeTimers();
  const loading = loadMessages(chat).catch(() => {});
  (await service.next('GET')).fail();
  await loading;
  await vi.advanceTimersByTimeAsync(3000);
  vi.useRealTimers();
  expect(again).toHaveBeenCalledOnce();
  off();
});

test('what happened to older messages during a break is seen after it', async () => {
  await load();
  await reconnect();
  const latest = page(181, 230);
  await newest(latest);
  const seen: unknown[] = [];
  const off = [bus.on('msg:edit', ({ id }) => seen.push(id)), bus.on('msg:delete', ({ id }) => seen.push(-id))];
  const renewing = renewMessages(chat, latest);
  // With 130 in front this makes 50 entries, a full page, so the renewal goes on before 130. The
  // next page starts at 80, below the first loaded id 101, and the walk ends.
  const changed = page(131, 180).filter(({ id }) => id !== 150);
  changed[0].text = 'новое';
  (await service.next(`GET /api/chats/${chat}/messages?limit=50&before=181`)).answer([message(130), ...changed]);
  (await service.next(`GET /api/chats/${chat}/messages?limit=50&before=130`)).answer(page(80, 129));
  await renewing;
  expect(brief()).toBe('101–149 151–230');
  // Deletions are noted as negative ids. Message 130 came unchanged and causes no event.
  expect(seen).toEqual([131, -150]);
  // One more call over the same connection asks for nothing.
  await renewMessages(chat, latest);
  for (const end of off) end();
});

test('a page that was asked for before an edit or a reaction does not bring the old words back', async () => {
  await newest(page(151, 200), () => {
    bus.emit('ws:message_edit', message(170, { text: 'новое' }));
    bus.emit('ws:reactions', { chat_id: chat, id: 170, reactions: [{ emoji: '👍', users: [2] }] });
  });
  // Place 19 is message 170 in a list from 151. Nothing was loaded when the changes came, so the
  // flight alone could carry them to the page.
  expect(state.msgs.get(chat)?.[19]).toMatchObject({ text: 'новое', reactions: [{ emoji: '👍' }] });
});

test('what was bought stays, though a later copy comes locked', async () => {
  await newest(page(151, 200));
  const url = '/uploads/roof.jpg';
  editMessage(chat, 170, (bought) => ({ ...bought, type: 'image', price: 49, media: { url }, unlocked: true }));
  bus.emit('ws:message_edit', message(170, { type: 'image', price: 49, text: 'Крыши', media: { locked: true, kind: 'image' } }));
  expect(state.msgs.get(chat)?.[19]).toMatchObject({ text: 'Крыши', media: { url }, unlocked: true });
});

test('an own message that a bot deletes at once stays away, though the answer to its sending comes last', async () => {
  await load();
  const send = (): number => addPending(chat, { type: 'text', text: 'казино' }).temp as number;
  const [first, second] = [send(), send()];
  const sent = (id: number) => message(id, { text: 'казино', sender: ME });
  const remove = (id: number) => bus.emit('ws:message_delete', { chat_id: chat, id });
  arrive(201, sent(201));
  remove(201);
  resolvePending(first, sent(201));
  expect(brief()).toBe('101–200 pending');
  // The answer comes although the message's frame was lost.
  remove(202);
  resolvePending(second, sent(202));
  expect(brief()).toBe('101–200');
  expect(state.chats.get(chat)?.last_message?.id).toBe(200);
});

test('one row for an own message, whichever of the answer and the realtime copy comes first, or if only one comes', async () => {
  await load();
  const events: string[] = [];
  const stop = new AbortController();
  // The list of names works at each depth, so `msg` is cut down to its id as well.
  const note = (name: string) => (event: unknown) => events.push(`${name} ${JSON.stringify(event, ['id', 'temp', 'msg'])}`);
  const send = (): number => addPending(chat, { type: 'text', text: 'да' }).temp as number;
  const [first, second, third] = [send(), send(), send()];
  bus.on('msg:new', note('new'), stop);
  bus.on('msg:replace', note('replace'), stop);

  // All three texts are equal, so a frame can't be matched by its words alone. The expected events
  // give it to the oldest copy still waiting: 202 to the second, 203 to the third.
  const answer = (id: number) => message(id, { text: 'да', sender: ME });
  resolvePending(first, answer(201));
  arrive(201, answer(201));
  arrive(202, answer(202));
  resolvePending(second, answer(202));
  arrive(203, answer(203));
  stop.abort();
  expect(brief()).toBe('101–203');
  expect(events).toEqual([
    `replace {"temp":${first},"msg":{"id":201}}`,
    'new {"id":201}',
    `replace {"temp":${second},"msg":{"id":202}}`,
    'new {"id":202}',
    `replace {"temp":${second},"msg":{"id":202}}`,
    `replace {"temp":${third},"msg":{"id":203}}`,
    'new {"id":203}',
  ]);
});

test('a topic that closed while its page was on the way leaves nothing behind; its pending copies come back with it', async () => {
  openTopics.set(chat, 3);
  const loading = loadMessages(chat);
  const asked = await service.next(`GET /api/chats/${chat}/messages?limit=50&topic=3`);
  addPending(chat, { type: 'text', text: 'в третью тему' });
  openTopics.set(chat, 5);
  // Marks the flight as stale, so the page of topic 3 can't land in the list of topic 5.
  dropMessages(chat);
  asked.answer(page(1, 10));
  await loading;
  await newest(page(20, 25));
  expect(brief()).toBe('20–25');
  openTopics.set(chat, 3);
  dropMessages(chat);
  await newest(page(1, 10));
  expect(brief()).toBe('1–10 pending');
});

test('the pinned message follows its edits and goes with it', () => {
  const pinned = () => state.chats.get(chat)?.pinned_message?.text;
  upsertChat({ id: chat, pinned_message: message(7) });
  bus.emit('ws:message_edit', message(7, { text: 'Сбор в семь' }));
  bus.emit('ws:message_delete', { chat_id: chat, id: 8 });
  expect(pinned()).toBe('Сбор в семь');
  bus.emit('ws:message_delete', { chat_id: chat, id: 7 });
  expect(pinned()).toBeUndefined();
});

test('what quotes a message follows its edits, and shows nothing of it once it is deleted', async () => {
  const reply_to = { id: 170, sender_name: 'Лена', type: 'text' as const, text: 'код 1234', quote: '1234' };
  const told: unknown[] = [];
  const off = bus.on('msg:edit', ({ id, reply_to }) => told.push([id, reply_to?.text ?? reply_to?.deleted]));
  await newest([...page(151, 198), message(199, { reply_to })]);
  // The waiting copy quotes the message too. It has no id yet, so its edit is told with null.
  const waiting = addPending(chat, { type: 'text', text: 'да', reply_to });
  bus.emit('ws:message_edit', message(170, { text: 'код позже' }));
  expect(told).toEqual([
    [170, undefined],
    [199, 'код позже'],
    [null, 'код позже'],
  ]);
  bus.emit('ws:message_delete', { chat_id: chat, id: 170 });
  off();
  // `toEqual` also rules out leftovers: the text, the quoted words and the type must be gone.
  expect(state.msgs.get(chat)?.find(({ id }) => id === 199)?.reply_to).toEqual({ id: 170, sender_name: 'Лена', deleted: true });
  expect(JSON.stringify([state.msgs.get(chat), waiting])).not.toContain('код');

  // A page that was asked for before the deletion still quotes the message.
  const older = loadMessages(chat, 151);
  const asked = await service.next('GET');
  bus.emit('ws:message_delete', { chat_id: chat, id: 160 });
  asked.answer([message(150, { reply_to: { id: 160, text: 'тайна' } })]);
  await older;
  expect(JSON.stringify(state.msgs.get(chat))).not.toContain('тайна');
});

test('an incoming message goes through no other chat, however many there are', async () => {
  await load();
  // Each way of walking through the map throws, while `get` and `set` still work. The cost of a
  // frame must not grow with the number of chats.
  for (const walk of ['values', 'keys', 'entries', 'forEach', Symbol.iterator] as const) {
    vi.spyOn(state.chats, walk).mockImplementation(() => {
      throw new Error('all chats are gone through');
    });
  }
  const failed = vi.spyOn(console, 'error');
  arrive(201);
  // Sent while the walks still throw, so what runs when the page is hidden is held to the same
  // rule.
  dispatchEvent(new Event('pagehide'));
  expect(failed).not.toHaveBeenCalled();
  expect(state.chats.get(chat)?.unread).toBe(1);
  vi.restoreAllMocks();
});
