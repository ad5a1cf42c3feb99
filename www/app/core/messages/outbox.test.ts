/*
 * Checks how texts and photos wait, go out and get settled, against a service whose requests the
 * tests answer or fail by hand. `text` writes a message down and shows its row; `post` and `look`
 * then wait for what the outbox asks: a send, and the question whether a lost send arrived. The
 * order of these waits is itself checked, since a text that was tried before is looked for first
 * and an untried one is posted directly. The outbox's module state outlives a test, so a new chat
 * number and an emptied device store keep the tests apart.
 */
import '../standin';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Message } from '#common/types';
import { bus } from '../bus';
import { upsertChat } from '../chats/chats';
import { openTopics } from '../chats/opentopics';
import { ls } from '../ls';
import { socket } from '../net/socket';
import { type Asked, Line, service, until } from '../standin';
import { state } from '../state';
import { dropMessages } from './loaded';
import { cancelSend, flushOutbox, holdPlace, postText, postUploaded, restoreOutbox, show } from './outbox';

/** Each test has a chat of its own. */
let chat = 100;
let lastId = 1000;

const text = (words: string) => postText(chat, { type: 'text', text: words });
/** The message that the service makes of a send. Without `key`, it doesn't say which send that was. */
const made = ({ body }: Asked, key?: string): Message => {
  const id = ++lastId;
  // `id` and `key` come after the spread, so the key that the request carried is overwritten, with
  // undefined when none is given.
  return { chat_id: chat, type: 'text', created_at: id, sender: state.me, ...body, id, key };
};
/**
 * A row without an id is still pending and gets the '…' in front.
 */
const rows = () => state.msgs.get(chat)?.map(({ id, text }) => `${id ? '' : '…'}${text}`);
/**
 * Failed requests count too, so one lost send and its repeat make 2.
 */
const posts = () => service.count(`POST /api/chats/${chat}/messages`);
const post = () => service.next(`POST /api/chats/${chat}/messages`);
const look = () => service.next(`GET /api/chats/${chat}/messages`);

/** The request fails, and so does the question whether it arrived. */
async function offline(): Promise<Asked> {
  const lost = await post();
  lost.fail();
  // Failing the lookup as well leaves the outcome unknown: the outbox ends its round and settles
  // the callers with "queued".
  (await look()).fail();
  return lost;
}

beforeEach(() => {
  for (const place of ls.keys('outbox_')) ls.del(place);
  state.me = { id: 1, name: 'Я' };
  chat++;
  upsertChat({ id: chat, type: 'group', title: 'Дача', member: true, last_message: null });
});

test('texts go out one after another, and a refusal reaches who sent it', async () => {
  const [first, second, third] = [text('раз'), text('два'), text('три')];
  expect(rows()).toEqual(['…раз', '…два', '…три']);
  const asked = await post();
  expect(posts()).toBe(1);
  // The strict match also proves that a fresh text goes out without `waited`.
  expect(asked.body).toEqual({ type: 'text', text: 'раз', topic_id: 0, saved_folder: null, key: expect.any(String) });
  asked.answer(made(asked));
  // A refusal is an answer, so the round goes on with the third text.
  (await post()).answer({ error: 'Слишком часто' }, 429);
  await expect(second).rejects.toThrow('Слишком часто');
  const last = await post();
  last.answer(made(last));
  expect(await Promise.all([first, third])).toEqual(['sent', 'sent']);
  expect(ls.keys('outbox_')).toEqual([]);
});

test('without a connection they wait, in order, and go out where they were written', async () => {
  const refused = vi.fn();
  const off = bus.on('outbox:refused', refused);
  openTopics.set(chat, 3);
  const waiting = [text('раз'), text('два'), text('три')];
  await offline();
  expect(await Promise.all(waiting)).toEqual(['queued', 'queued', 'queued']);
  // The topic was stored when the texts were written, so opening another one now must not redirect
  // them.
  openTopics.set(chat, 5);
  dropMessages(chat);

  // The browser is online again and the channel opens, both at once.
  flushOutbox();
  // The second call must find the chat already in `sending` and do nothing.
  flushOutbox();
  // Only the first text was tried before, so this is the only lookup; the other two are posted
  // straight away.
  (await service.next(`GET /api/chats/${chat}/messages?limit=50&topic=3`)).answer([]);
  const first = await post();
  expect(first.body).toMatchObject({ text: 'раз', topic_id: 3 });
  first.answer(made(first));
  // The caller was already told "queued", so this refusal can only be reported through
  // `outbox:refused`.
  (await post()).answer({ error: 'Тема закрыта' }, 403);
  const third = await post();
  expect(third.body).toMatchObject({ text: 'три', topic_id: 3 });
  third.answer(made(third));
  await until(() => expect(ls.keys('outbox_')).toEqual([]));
  expect(refused.mock.calls).toEqual([[{ chatId: chat, topic: 3, text: 'два', error: 'Тема закрыта' }]]);
  // One lost send and three after the flush.
  expect(posts()).toBe(4);
  off();
  openTopics.delete(chat);
});

test('a text that the service took before the connection broke is not sent again, the next one with the same words is', async () => {
  const both = Promise.all([text('да'), text('да')]);
  const lost = await post();
  lost.fail();
  const taken = made(lost);
  // The message carries no key, so it has to be recognised without one.
  (await look()).answer([taken]);
  const second = await post();
  second.answer(made(second));
  expect(await both).toEqual(['sent', 'sent']);
  expect(rows()).toEqual(['да', 'да']);
  expect(posts()).toBe(2);
});

test('a text whose message arrives by itself is done', async () => {
  const sent = text('привет');
  const lost = await post();
  bus.emit('ws:message', made(lost));
  expect(await sent).toBe('sent');
  lost.fail();
  // The frame has already removed the row, so an empty lookup must not lead to a second send.
  (await look()).answer([]);
  await until(() => expect(service.open).toEqual([]));
  expect(posts()).toBe(1);
  expect(ls.keys('outbox_')).toEqual([]);
});

test('the same words from another device are no answer, where the service names the send', async () => {
  const sent = text('ок');
  const asked = await post();
  bus.emit('ws:message', made(asked, 'of the other device'));
  expect(rows()).toEqual(['ок', '…ок']);
  bus.emit('ws:message', made(asked, asked.body?.key as string));
  expect(rows()).toEqual(['ок', 'ок']);
  expect(await sent).toBe('sent');
  // Ends the open request, so that the chat's round can finish; with the row gone, nothing is
  // posted again.
  asked.fail();
  (await look()).answer([]);
});

test('texts survive a restart, but not for another user', async () => {
  const sent = text('до перезапуска');
  const lost = await offline();
  await sent;
  const [kept] = ls.keys('outbox_').map((place) => ls.get<{ key: string }>(place));
  // Settles the first text and clears its row. The record stored next then has no row in this
  // page, as after a restart.
  bus.emit('ws:message', made(lost));
  // In the format of earlier versions.
  ls.set('outbox_earlier', { ...kept, key: 'earlier', tried: true });

  // The stored record belongs to user 1, so user 2 must neither see nor send it.
  state.me = { id: 2, name: 'Другой' };
  restoreOutbox();
  flushOutbox();
  expect(rows()).toEqual(['до перезапуска']);
  state.me = { id: 1, name: 'Я' };
  restoreOutbox();
  expect(rows()).toEqual(['до перезапуска', '…до перезапуска']);
  flushOutbox();
  (await look()).answer([]);
  const again = await post();
  again.answer(made(again));
  await until(() => expect(rows()).toEqual(['до перезапуска', 'до перезапуска']));
});

test('two tabs send a text once', async () => {
  // The query makes the import a second instance of the module with its own `rows` and `sending`,
  // while the device store is shared.
  const path = './outbox.ts?another tab';
  const other = (await import(/* @vite-ignore */ path)) as typeof import('./outbox');
  const sent = text('один раз');
  await offline();
  await sent;
  flushOutbox();
  other.flushOutbox();
  (await look()).answer([]);
  const asked = await post();
  asked.answer(made(asked));
  // The second tab gets its turn only when the first lets go of the lock. Counting sooner could
  // miss a duplicate send.
  await until(async () => expect((await navigator.locks.query()).held).toEqual([]));
  expect(posts()).toBe(2);
  expect(service.open).toEqual([]);
});

test('a text that never went out is still to be sent, whatever else says the same', async () => {
  const waiting = [text('да'), text('да')];
  const lost = await offline();
  await Promise.all(waiting);
  bus.emit('ws:message', made(lost));
  // The second text hasn't gone out, so it expects no answer yet, and this message must become a
  // row of its own.
  bus.emit('ws:message', made(lost));
  expect(rows()).toEqual(['да', 'да', '…да']);
  flushOutbox();
  const second = await post();
  second.answer(made(second));
  await until(() => expect(rows()).toEqual(['да', 'да', 'да']));
});

test('a long queue is not written anew with each text that leaves it', async () => {
  const waiting = Array.from({ length: 30 }, (_, at) => text(`${at}`));
  await offline();
  await Promise.all(waiting);
  // Spied on only now, so that writing down the 30 texts isn't counted.
  const write = vi.spyOn(Storage.prototype, 'setItem');
  service.always = (asked) => (asked.method === 'POST' ? made(asked) : []);
  flushOutbox();
  await until(() => expect(ls.keys('outbox_')).toEqual([]));
  service.always = () => undefined;
  // The first text has its `above` from the failed try; the other 29 store theirs once before they
  // go out. One more write per text would exceed the limit.
  expect(write.mock.calls.length).toBeLessThanOrEqual(30);
  write.mockRestore();
});

test('a photo that waited for the connection goes out before the texts after it; one that is on its way holds up nothing', async () => {
  const photo = () => holdPlace(chat, { type: 'image', text: 'фото' }, {}, {});
  const arrived = (waiting: ReturnType<typeof photo>) => postUploaded(waiting, { url: '/uploads/a.jpg' }, '/uploads/a.jpg');
  const answerNext = async () => {
    const asked = await post();
    asked.answer(made(asked));
    return asked.body;
  };
  service.always = ({ path }) => (path === '/api/chats' ? [] : undefined);
  onTestFinished(() => {
    // Later tests count on a closed channel: with an open one, `holdPlace` would mark the upload
    // as begun over it and `restoreOutbox` would flush by itself.
    socket.close();
    service.always = () => undefined;
  });

  const first = photo();
  // The photo began without a connection, so it blocks the queue, and the text is queued without
  // any request.
  expect(await text('раз')).toBe('queued');
  expect(rows()).toEqual(['…фото', '…раз']);
  socket.open();
  Line.last.accept();
  // Ends the upload that the round is waiting for, so the photo, being older, is the next to go
  // out.
  const sent = arrived(first);
  expect(await answerNext()).toMatchObject({ type: 'image', media: { url: '/uploads/a.jpg' } });
  expect(await sent).toBe('sent');
  expect(await answerNext()).toMatchObject({ text: 'раз' });

  // This upload begins over the open connection, so the text after it may pass.
  const second = photo();
  const passing = text('два');
  expect(await answerNext()).toMatchObject({ text: 'два' });
  expect(await passing).toBe('sent');
  cancelSend(show(second).temp!);
  expect(rows()).toEqual(['фото', 'раз', 'два']);
  expect(ls.keys('outbox_')).toEqual([]);
});

test('a photo that is refused after a long wait stays on the device until its sender has decided', async () => {
  const held = vi.fn();
  onTestFinished(bus.on('outbox:held', held));
  const photo = holdPlace(chat, { type: 'image', text: 'фото' }, {}, {});
  const queued = postUploaded(photo, { url: '/uploads/a.jpg' }, '/uploads/a.jpg');
  await offline();
  expect(await queued).toBe('queued');

  const refuse = async () => {
    // The photo was tried before, so a lookup comes ahead of the repeated send.
    (await look()).answer([]);
    (await post()).answer({ error: 'Слишком часто' }, 429);
  };
  flushOutbox();
  await refuse();
  await until(() => expect(held.mock.lastCall).toMatchObject([{ waiting: { key: photo.key }, error: 'Слишком часто' }]));
  // The row is gone, but the record stays on the device, marked as refused.
  expect([rows(), ls.keys('outbox_').length]).toEqual([[], 1]);

  // Neither the next text nor the next connection sends the refused message again.
  const after = text('раз');
  const next = await post();
  expect(next.body).toMatchObject({ text: 'раз' });
  next.answer(made(next));
  await after;

  // Taking the photo up again removes the refused mark, which gives it another try.
  restoreOutbox();
  expect(rows()).toEqual(['раз', '…фото']);
  flushOutbox();
  await refuse();
  await until(() => expect(held).toHaveBeenCalledTimes(2));
  expect([rows(), ls.keys('outbox_').length]).toEqual([['раз'], 1]);
});
