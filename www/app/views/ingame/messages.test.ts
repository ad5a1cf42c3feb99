import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { Chat, Message } from '#common/types';
import { bus } from '#core/bus';
import { service } from '#core/standin';
import { state } from '#core/state';
import { feedMessages } from './messages';

const overlay = vi.fn();
const lena = { id: 2, name: 'Лена' };
const message: Message = { id: 5, chat_id: 7, type: 'text', text: 'Ты **где**?', created_at: 1, sender: lena };
/**
 * Replaces the whole record of chat 7 and doesn't merge it with the last one: `chat()` after
 * `chat({ muted: true })` gives an unmuted chat again.
 */
const chat = (more: Partial<Chat> = {}) => state.chats.set(7, { id: 7, type: 'private', title: 'Лена', member: true, peer: lena, ...more });

// `feedMessages` adds a bus listener at each call, so it runs once for all tests. A second call
// would report every message twice.
beforeAll(() => {
  window.QuorvexNative = { overlay };
  state.me = { id: 1, name: 'Я' };
  feedMessages();
});
beforeEach(() => {
  overlay.mockClear();
  chat();
  // With the focus in the window, `show` returns before it calls the overlay.
  vi.spyOn(document, 'hasFocus').mockReturnValue(false);
});

/**
 * Returns the record last sent to the overlay, or undefined if there was none since `mockClear`. A
 * test that expects undefined must not have shown a message before, or it would get that older
 * record.
 */
const told = (changes: Partial<Message> = {}) => {
  bus.emit('msg:notify', { msg: { ...message, ...changes }, otherTopic: false });
  const [data] = overlay.mock.lastCall ?? [];
  return data && JSON.parse(data).msg;
};

// Only the fields named in the last column are compared. In the emoji row, 199 letters and an
// emoji of two code units make 201. The cut at 200 keeps half of the emoji, which is then removed,
// so 199 letters stay.
test.each<[string, Partial<Message>, Partial<Chat>, object]>([
  ['a text as it is', {}, {}, { chat_id: '7', topic_id: 0, id: 5, title: 'Лена', text: 'Ты **где**?' }],
  ['a group and who writes', { topic_id: 3 }, { type: 'group', title: 'Поход' }, { topic_id: 3, title: 'Поход · Лена' }],
  ['a photo with its caption', { type: 'image', text: 'Лес' }, {}, { text: '📷 Фото Лес' }],
  ['a photo alone', { type: 'image', text: '' }, {}, { text: '📷 Фото' }],
  ['nothing of an envelope', { type: 'enc', text: '{"c":"…"}' }, { type: 'secret' }, { text: '🔒 Секретное сообщение' }],
  ['nothing of a locked chat', {}, { locked: true }, { chat_id: '7', title: 'Vantiro', text: '🔒 Новое сообщение' }],
  ['nothing of a hidden chat, not even which', {}, { hidden: true }, { chat_id: '0', title: 'Vantiro', text: '🔒 Новое сообщение' }],
  ['the beginning of a long text', { text: 'а'.repeat(300) }, {}, { text: 'а'.repeat(200) }],
  ['whole emoji only', { text: `${'а'.repeat(199)}😀` }, {}, { text: 'а'.repeat(199) }],
])('the overlay shows %s', (_, changes, more, wanted) => {
  chat(more);
  expect(told(changes)).toMatchObject(wanted);
});

test('own, muted and system messages stay away, and all of them while the window has the focus', () => {
  expect(told({ sender: { id: 1, name: 'Я' } })).toBeUndefined();
  expect(told({ type: 'system' })).toBeUndefined();
  chat({ muted: true });
  expect(told()).toBeUndefined();
  // Unmutes the chat, so that only the focus can hold the next message back.
  chat();
  vi.spyOn(document, 'hasFocus').mockReturnValue(true);
  expect(told()).toBeUndefined();
});

test('an answer goes to the topic that it answers, and in a secret chat never in plain words', async () => {
  chat({ type: 'group', title: 'Поход', forum: true });
  // Showing this message is what stores topic 3 for chat 7. The answer itself carries only the
  // chat and the text.
  told({ topic_id: 3 });
  window.__vqOverlaySend?.('7', ' Еду ');
  const sent = await service.next('POST /api/chats/7/messages');
  expect(sent.body).toMatchObject({ type: 'text', text: 'Еду', topic_id: 3 });
  sent.answer({ ...message, id: 6, text: 'Еду', sender: state.me });

  // From here the answer has to be encrypted first, so the other person's key is requested before
  // anything is posted.
  chat({ type: 'secret', secret: true });
  const refused = vi.fn();
  bus.on('outbox:refused', refused);
  window.__vqOverlaySend?.('7', 'Тайна');
  // A secret message can't be encrypted without the other person's key.
  (await service.next('GET /api/users/2/key')).answer({ error: 'Нет ключа' }, 404);
  await vi.waitUntil(() => refused.mock.calls.length);
  expect(refused.mock.lastCall![0]).toMatchObject({ chatId: 7, text: 'Тайна' });
  // The one request is the answer to the group: the secret text was not posted.
  expect(service.count('POST /api/chats/7/messages')).toBe(1);
});
