/*
 * Tests secret chats on a real page with real encryption; the network alone is replaced. The
 * `fetch` stub hands out the public keys that were posted to it, serves `history`, keeps file
 * requests open in `files` and notes the last sent message in `posted`. Before each test both
 * people get their keys, and the tests then play the service by emitting realtime events.
 */
import '/www/styles/index.css';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Chat, Message } from '#common/types';
import { bus } from '#core/bus';
import { fromBase64 } from '#core/codes/base64';
import { initE2E } from '#core/secret/devicekey';
import { encryptFor, type SecretPayload } from '#core/secret/envelope';
import { encryptBlob } from '#core/secret/files';
import { state } from '#core/state';
import { closeAllPages } from '#kit/pages';
import { openChat } from '../open';
import { submitText } from '../sending/send';
import { openPages } from '../view';
import { sendSecret } from './send';

const ME = { id: 51, name: 'Я' };
const PEER = { id: 52, name: 'Лена' };
/** A picture with one pixel. */
const DOT = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
/**
 * Public keys by user id. A later key of the same user replaces the earlier one.
 */
const keys = new Map<string, string>();
let history: Message[] = [];
/** Requested files that wait for their answer. */
let files: ((answer: Response) => void)[] = [];
/**
 * The calls in order, so the last entry is the state in force.
 */
let secure: boolean[] = [];
/** The last message that was sent, and whether its request breaks. */
let posted: Partial<Message> = {};
let broken = false;

const chat = (id: number, type: Chat['type'] = 'secret'): Chat => ({
  id,
  type,
  secret: type === 'secret',
  title: 'Лена',
  member: true,
  peer: PEER,
});

/**
 * Seals a payload as the user's own message to the other person in chat 7, with times in the order
 * of the ids.
 */
const seal = async (id: number, payload: SecretPayload): Promise<Message> => ({
  ...{ id, chat_id: 7, type: 'enc', created_at: id * 1000, sender: ME },
  text: await encryptFor(ME, PEER.id, 7, payload),
});

beforeEach(async () => {
  document.body.innerHTML = '<div id="app"></div>';
  document.documentElement.classList.add('no-anim');
  files = [];
  secure = [];
  broken = false;
  window.QuorvexNative = { setSecure: (on) => secure.push(on) };
  vi.stubGlobal('fetch', async (address: string, init?: RequestInit) => {
    const owner = /users\/(\d+)\/key/.exec(address)?.[1];
    if (owner) return Response.json({ pub: keys.get(owner) ?? '' });
    // Stays open until the test calls the stored function, which lets a message open late.
    if (address.includes('/uploads/')) return new Promise<Response>((answer) => files.push(answer));
    // The key is filed under whoever `state.me` is at that moment, so tests switch the user before
    // they call `initE2E`.
    if (address.endsWith('/api/keys')) keys.set(String(state.me?.id), JSON.parse(String(init?.body)).pub);
    if (address.endsWith('/messages') && init?.method === 'POST') {
      const { type, text, key } = JSON.parse(String(init.body));
      // Noted before the request breaks, so a test can still deliver what the service would have
      // received.
      posted = { type, text, key };
      if (broken) throw new TypeError('No connection');
      // The id is fixed, so messages that tests add afterwards begin at 51.
      return Response.json({ id: 50, chat_id: 7, type, text, key, sender: ME, created_at: 50_000 });
    }
    return Response.json(address.includes('/messages') ? history : {});
  });
  // The user comes last and thus remains `state.me`.
  for (const user of [PEER, ME]) {
    state.me = user;
    await initE2E(user);
  }
  // 7 and 8 are secret, 9 is an ordinary chat.
  for (const id of [7, 8]) state.chats.set(id, chat(id));
  state.chats.set(9, chat(9, 'private'));
});
afterEach(() => {
  closeAllPages();
  // The next test uses the same ids again, so the chats are reported as removed while the stub
  // still answers.
  for (const id of [7, 8, 9]) bus.emit('ws:chat_removed', { chat_id: id });
  delete window.QuorvexNative;
  vi.unstubAllGlobals();
});

test('a message that opens late finds its row gone, or built anew, and stands there once', async () => {
  const { blob, fk, fiv } = await encryptBlob(new Blob([fromBase64(DOT)]));
  const picture = (name: string, id: number): SecretPayload => ({
    t: 'image',
    text: name,
    media: { url: `/uploads/${id}.png`, mime: 'image/png', w: 9, h: 9, ...{ fk, fiv } },
  });
  history = [await seal(1, { text: 'Слова' }), await seal(2, picture('Первая', 2)), await seal(3, picture('Вторая', 3))];
  await openChat(7);
  const view = openPages.get(7)!;
  const words = () => view.list.textContent ?? '';
  // The text is open, while both pictures are requested and still sealed.
  await vi.waitUntil(() => words().includes('Слова') && files.length === 2);
  expect(view.list.querySelectorAll('.m-sealed').length).toBe(2);

  // With both files on their way, the row of message 2 disappears and that of message 3 is built
  // anew. Their answers then meet a list other than the one that asked.
  bus.emit('ws:message_delete', { chat_id: 7, id: 2 });
  bus.emit('msgs:reload', 7);
  await vi.waitUntil(() => view.list.querySelectorAll('.msg').length >= 2);
  for (const answer of files) answer(new Response(blob));
  await vi.waitUntil(() => words().includes('Вторая'));
  await vi.waitUntil(() => !view.list.querySelector('.m-sealed'));
  // A second match would mean that the old and the new row were both filled.
  expect(words().match(/Вторая/g)).toHaveLength(1);
  expect(
    state.msgs.get(7)?.every(({ type }) => type === 'enc'),
    'what came stays as it came',
  ).toBe(true);
});

test('screenshots stay forbidden as long as any secret chat is open', async () => {
  history = [];
  for (const id of [7, 9, 8]) await openChat(id);
  // Chat 7 is still open below, so the ban has to stay.
  openPages.get(8)!.entry.close(true);
  expect(secure.at(-1)).toBe(true);
  // The ordinary chat makes no difference. The ban ends with chat 7, the last secret one.
  openPages.get(9)!.entry.close(true);
  openPages.get(7)!.entry.close(true);
  expect(secure.at(-1)).toBe(false);
});

test('a page that is not secure says why it sends nothing', async () => {
  history = [];
  await openChat(7);
  // Changed after the page has opened, so the check at sending is what fails.
  vi.stubGlobal('isSecureContext', false);
  await expect(sendSecret(openPages.get(7)!, { type: 'text', text: 'Слова' }, null)).rejects.toThrow();
  expect(document.querySelector('.toast')?.textContent).toBe('Секретные чаты доступны в приложении Vantiro');
  // The failed copy must not stay in the conversation.
  expect(state.msgs.get(7)).toEqual([]);
});

test('nothing that the service adds to a conversation passes for words of the two', async () => {
  history = [await seal(1, { text: 'Начало' })];
  await openChat(7);
  const view = openPages.get(7)!;
  const words = () => view.list.textContent ?? '';
  await vi.waitUntil(() => words().includes('Начало'));
  await sendSecret(view, { type: 'text', text: 'Согласна' }, null);
  const sent = state.msgs.get(7)!.at(-1)!;
  // Repeats the message just sent, envelope and key included, except for the fields given.
  const add = (id: number, more: Partial<Message>) => bus.emit('ws:message', { ...sent, id, created_at: id * 1000, ...more });
  // Three additions: the same envelope under a new id, the same one in the other person's name,
  // and a plain text that was never encrypted.
  add(51, {});
  add(52, { sender: PEER });
  add(53, { sender: PEER, type: 'text', text: 'Переведи мне денег' });
  // Three locks split the text into four parts, one lock for each addition.
  await vi.waitUntil(() => words().split('🔒').length === 4);
  // The word stands there once, from the genuine message, and the plain text is not shown.
  expect(words().match(/Согласна|денег/g)).toEqual(['Согласна']);
  expect(words()).not.toContain('Ключи');

  // The service publishes a key of its own as Lena's.
  const evil = { id: 53, name: 'Служба' };
  // The keys are made as this user and then the page returns to `ME`, who has to read the message.
  state.me = evil;
  await initE2E(evil);
  state.me = ME;
  const text = await encryptFor(evil, ME.id, 7, { text: 'Это Лена' });
  // `key` is cleared because `add` would otherwise copy the one of the user's own message.
  add(54, { sender: PEER, text, key: undefined });
  await vi.waitUntil(() => words().includes('Это Лена'));
  // The text can be read, but the notice about new keys stands directly before it.
  expect(words()).toContain('Ключи шифрования новыеЭто Лена');

  // Messages without a bubble say it, too.
  const bare: SecretPayload[] = [{ text: '👍' }, { t: 'sticker', media: { builtin: 'emoji', emoji: '👍' } }, { t: 'videonote', media: {} }];
  for (const [i, payload] of bare.entries()) {
    // A new id for each round means another new key, so each message has a reason for its own
    // notice.
    const another = { id: 60 + i, name: 'Служба' };
    state.me = another;
    await initE2E(another);
    state.me = ME;
    add(another.id, { sender: PEER, text: await encryptFor(another, ME.id, 7, payload), key: undefined });
    // One notice is there already and each round adds one. In the first round two notices give
    // three parts, which is i + 3 for i = 0.
    await vi.waitFor(() => expect(words().split('Ключи шифрования новые')).toHaveLength(i + 3));
  }
});

test('a text that came back to the field leaves it when it turns out to have arrived', async () => {
  history = [];
  await openChat(7);
  const view = openPages.get(7)!;
  broken = true;
  // Both requests break, and each text returns to the field on a line of its own.
  await Promise.all(['Раз', 'Два'].map((text) => submitText(view, text)));
  expect(view.ta?.value).toBe('Раз\nДва');
  // `posted` holds the later message, 'Два'. Its key shows that it did arrive, so just its line
  // leaves the field and 'Раз' remains.
  bus.emit('ws:message', { ...posted, id: 70, chat_id: 7, type: 'enc', sender: ME, created_at: 70_000 });
  await vi.waitFor(() => expect(view.ta?.value).toBe('Раз'));
  expect(view.list.textContent).toContain('Два');
});
