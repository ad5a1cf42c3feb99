/*
 * Draws messages through `msgEl`, `metaHtml` and `spokenLine` and checks the resulting elements
 * and words. The cases cover the meta line, media that move from a replaced row into its
 * successor, service lines, records with markup or wrong types in their fields, and what a screen
 * reader gets to say. `viewOf` and `message` supply a plain group and a plain text message, and a
 * test overrides just the fields it is about.
 */
import { beforeEach, expect, test } from 'vitest';
import { dayLabel } from '#common/format';
import type { Chat, Me, Message, Reaction, User } from '#common/types';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { metaHtml, setRead } from '../bubbles/meta';
import '../features';
import { ChatView } from '../view';
import { msgEl } from './row';
import { spokenLine } from './spoken';

const me: Me = { id: 1, name: 'Марина' };
const lena: User = { id: 2, name: 'Лена Орлова' };
/**
 * Months count from 0, so 4 is May. The date is built in local time, which keeps the expected
 * 12:40 the same in any time zone.
 */
const noon = new Date(2027, 4, 5, 12, 40).getTime();

const viewOf = (chat: Partial<Chat> = {}): ChatView => new ChatView({ id: 7, type: 'group', title: 'Поход', member: true, ...chat });
/**
 * The fields come last and so win over the defaults. Without them the message is Lena's, has the
 * id 20 and belongs to chat 7.
 */
const message = (fields: Partial<Message>): Message => ({ id: 20, chat_id: 7, type: 'text', sender: lena, created_at: noon, ...fields });

beforeEach(() => {
  state.me = me;
});

// The message has the id 20, so a `peer_read_id` of 19 leaves one check and 20 gives two. The sign
// is missing in a saved chat and on an imported message, even though both are the user's own.
test.each<[string, string, Partial<Chat>, Partial<Message>]>([
  ['12:40', '', {}, {}],
  ['12:40', 'clock', {}, { sender: me, id: null, temp: -1, pending: true }],
  ['12:40', 'check', { peer_read_id: 19 }, { sender: me }],
  ['изм. 12:40', 'checks', { peer_read_id: 20 }, { sender: me, edited_at: noon }],
  ['12:40', '', { saved: true }, { sender: me }],
  ['импорт12:40', '', { peer_read_id: 20 }, { sender: me, imported: true }],
  ['1.5K · 12:40', 'eye', { type: 'channel' }, { sender: me, views: 1500 }],
])('the meta line "%s" with "%s"', (text, icons, chat, fields) => {
  const view = viewOf(chat);
  const line = document.createElement('p');
  // The last argument follows the rule in `row`: in a channel not even the user's own post counts
  // as own.
  line.innerHTML = String(metaHtml(view, message(fields), fields.sender === me && !view.isChannel));
  expect(line.textContent).toBe(text);
  expect(
    $$('svg', line)
      .map((sign) => sign.dataset.i)
      .join(),
  ).toBe(icons);
});

// The second call must find the sign already there and not add another.
test('a row is marked as read in place', () => {
  const row = msgEl(viewOf(), message({ sender: me }));
  setRead(row);
  setRead(row);
  expect($$('.meta > .tick', row)).toHaveLength(1);
});

test('a picture that has loaded goes on in the new row', async () => {
  const drawing = new Blob(['<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"/>'], { type: 'image/svg+xml' });
  const photo = message({ type: 'image', sender: me, media: { url: '/uploads/photo', w: 40, h: 30 } });
  const local = { ...photo.media, url: URL.createObjectURL(drawing) };
  const row = msgEl(viewOf(), { ...photo, id: null, temp: -1, pending: true, media: local });
  document.body.append(row);
  const picture = $<HTMLImageElement>('img', row)!;
  // `keepMedia` takes a picture over from a pending row only once it has a natural width, so the
  // test waits until the drawing has loaded.
  await expect.poll(() => picture.naturalWidth).toBe(40);
  const sent = msgEl(viewOf(), photo, row);
  expect(sent.contains(picture)).toBe(true);
  expect(picture.naturalWidth, 'without loading again').toBe(40);
  // Now both rows have the same id, but the picture still shows its `blob:` address. It must move
  // again, although the new row names `/uploads/photo`.
  const liked = msgEl(viewOf(), { ...photo, reactions: [{ emoji: '👍', users: [2] }] }, sent);
  expect(liked.contains(picture)).toBe(true);
  row.remove();
});

test('a moving emoji goes on in the new row while it is the same', () => {
  const sent = message({ sender: me, text: '👍' });
  const row = msgEl(viewOf(), { ...sent, id: null, temp: -1, pending: true });
  const emoji = $('.ae', row)!;
  // Elements that move whole are compared by their source alone, so a class added after drawing
  // must not keep the emoji from moving.
  emoji.classList.add('ok');
  const confirmed = msgEl(viewOf(), sent, row);
  expect(confirmed.contains(emoji)).toBe(true);
  const edited = msgEl(viewOf(), { ...sent, text: '👎' }, confirmed);
  // 1f44e is the code point of 👎. The sources differ, so the new row keeps its own emoji.
  expect($('img', edited)!.dataset.ae).toContain('1f44e');
});

const morning = new Date(2027, 4, 5, 9, 30).getTime();

// An event for the whole day shows its date without a time, and only the line with `open` gets
// that class.
test.each<[string, Message['media'], boolean]>([
  ['Встреча', null, false],
  ['Встреча · 5 мая, 09:30', { starts_at: morning, open: true }, true],
  ['Встреча · 5 мая', { starts_at: morning, all_day: true }, false],
])('the service line "%s"', (text, media, open) => {
  const line = msgEl(viewOf(), message({ type: 'system', text: 'Встреча', media }));
  expect(line.textContent).toBe(text);
  expect(line.matches('.sys.open')).toBe(open);
});

/**
 * Tries several ways out of its place: closing the attribute and the tag, adding an event handler
 * behind a single quote, and adding a style declaration.
 */
const HOSTILE = `"><img src=x onerror=alert(1)> ' onfocus=alert(1) url(javascript:alert(1));color:red`;

/** Each of these fields holds markup, also those that should be numbers. */
const FIELDS =
  'url name size w h duration emoji preview warn scan title performer status lat lng username phone avatar color business live until';
/**
 * The casts get text past the types where numbers are expected. `items` and `waveform` stay
 * arrays, so that their contents are reached.
 */
const media: Message['media'] = {
  ...Object.fromEntries(FIELDS.split(' ').map((field) => [field, HOSTILE])),
  items: [{ url: HOSTILE, type: HOSTILE as 'image' }],
  waveform: [HOSTILE as unknown as number],
};

test.each([
  'text',
  'image',
  'gif',
  'video',
  'album',
  'sticker',
  'voice',
  'videonote',
  'file',
  'audio',
  'call',
  'location',
  'contact',
  'poll',
  'system',
  HOSTILE,
] as Message['type'][])('nothing of a hostile "%s" becomes markup', (type) => {
  const sender = {
    ...lena,
    name: HOSTILE,
    color: HOSTILE as unknown as number,
    name_style: HOSTILE,
    emoji_status: HOSTILE,
    avatar: HOSTILE,
  };
  const row = msgEl(
    viewOf({ nicks: { 2: HOSTILE } }),
    message({
      type,
      media,
      sender,
      text: HOSTILE,
      transcript: HOSTILE,
      forward_from: { name: HOSTILE },
      via_bot: { id: 5, username: HOSTILE },
      reply_to: { id: 1, sender_name: HOSTILE, text: HOSTILE },
      reactions: [{ emoji: HOSTILE, users: [1] }],
    }),
  );
  // `$$` finds only what is inside the row, so the row itself is added.
  const all = [row, ...$$('*', row)];
  expect(all.flatMap((element) => element.getAttributeNames()).filter((name) => name.startsWith('on'))).toEqual([]);
  expect(all.filter((element) => /color:red|javascript/.test(element.getAttribute('style') ?? ''))).toEqual([]);
  expect($('img[src="x"], script', row)).toBeNull();
  // Escaped markup reads in `textContent` just as it was written, which shows that the words were
  // kept and not merely dropped.
  if (type !== 'contact') expect(row.textContent).toContain('<img src=x onerror=alert(1)>');
});

test.each<[Message['type'], object]>([
  ['album', { items: 5 }],
  ['image', { url: 5 }],
  ['voice', { waveform: { length: 3 } }],
  ['contact', { phone: 5 }],
])('a malformed "%s" still gives a row', (type, broken) => {
  const row = msgEl(viewOf(), message({ type, media: broken as Message['media'], text: 'Подпись' }));
  // The fallback in `rowHtml` has no time. Finding 12:40 therefore shows that a failure stayed
  // within the body and the rest of the row was drawn.
  expect(row.textContent).toContain('12:40');
});

test('a message that nothing can be made of leaves its place, and the others theirs', () => {
  // This reaction lacks its `users`. Reactions are drawn outside the `try` in `body`, so an error
  // there reaches the one in `rowHtml`, which replaces this row alone.
  const odd = message({ id: 21, reactions: [{ emoji: '👍' } as Reaction] });
  const rows = [message({ text: 'Раз' }), odd, message({ id: 22, text: 'Два' })].map((one) => msgEl(viewOf(), one).textContent);
  expect(rows.map((text) => /Раз|Два|не удаётся показать/.exec(text!)?.[0])).toEqual(['Раз', 'не удаётся показать', 'Два']);
});

test.each<[Partial<Message>, string]>([
  [{ type: 'video', media: { url: '/uploads/a', duration: 12 } }, 'Видео 0:12 12:40'],
  [{ type: 'videonote', media: { url: '/uploads/a', duration: 12 } }, 'Видеосообщение 0:12'],
  [{ type: 'location', media: { lat: 60, lng: 30, title: 'Ладога' } }, 'Карта Ладога 12:40'],
])('%o says all that it shows', (fields, words) => {
  // In a group the sender's avatar is a button too and comes first, so it is left out.
  const button = $('button:not(.m-face)', msgEl(viewOf(), message(fields)))!;
  // A label would be read instead of the button's contents, and the words below would go unheard.
  expect(button.ariaLabel).toBeNull();
  const texts = document.createTreeWalker(button, NodeFilter.SHOW_TEXT);
  const said: string[] = [];
  // Pieces are trimmed, empty ones dropped and the rest joined by one space, so the markup's own
  // spacing doesn't matter.
  while (texts.nextNode()) said.push(texts.currentNode.textContent!.trim());
  expect(said.filter(Boolean).join(' ')).toBe(words);
});

test('a message in one line says who wrote it, what, when, and whether it was read', () => {
  const [theirs, mine] = [message({ text: 'Привет' }), message({ sender: me, text: 'И тебе' })];
  expect(spokenLine(viewOf(), theirs)).toBe(`Лена Орлова: Привет, ${dayLabel(noon)}, 12:40`);
  expect(spokenLine(viewOf({ peer_read_id: 20 }), mine)).toBe(`Вы: И тебе, ${dayLabel(noon)}, 12:40, прочитано`);
});
