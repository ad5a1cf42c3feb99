/*
 * Checks the menu that puts a message off and the list of what was put off, both on a real chat
 * page with a scripted service. `open` prepares chat 7 with a text in the field, `hold` opens the
 * menu, and the tests then answer the requests by hand to play lost, refused and late ones.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Chat } from '#common/types';
import { bus } from '#core/bus';
import { type Asked, service, until } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closePanels } from '#kit/overlays';
import { closeAllPages } from '#kit/pages';
import { openChat } from '../open';
import { type ChatView, openPages } from '../view';
import { scheduledList } from './list';

let view: ChatView;
/**
 * Takes the label alone, the first node of each row.
 */
const sheetRows = () => $$('.sheet .action .grow').map((row) => row.firstChild?.textContent);

async function open(chat: Partial<Chat> = {}): Promise<void> {
  state.chats.set(7, { id: 7, type: 'private', title: 'Лена', member: true, role: 'owner', peer: { id: 2, name: 'Лена' }, ...chat });
  await openChat(7);
  view = openPages.get(7)!;
  // The field is filled here because the menu is about a text that is ready to be sent.
  view.ta!.value = 'Доброе утро';
}
/** Opens the menu of the send button, as a long press does. */
const hold = () => view.$('.send')!.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
  state.me = { id: 1, name: 'Я' };
  // Histories are answered at once as empty. The method is checked because a put-off message is
  // posted to a path with the same ending, and the tests answer that themselves.
  service.always = ({ method, path }) => (method === 'GET' && path.includes('/messages') ? [] : undefined);
});
afterEach(() => {
  vi.useRealTimers();
  closePanels();
  closeAllPages();
});

// The limit is eight: at 19:59 the offer of 21:00 is still more than an hour away, while at 20:00
// it would be the same moment as 'Через 1 час'.
test.each<[string, string, Partial<Chat>, string[]]>([
  ['before eight in the evening', '2027-01-04T19:59', {}, ['Отправить с эффектом', 'Через 1 час', 'Сегодня в 21:00', 'Завтра в 9:00']],
  ['after it', '2027-01-04T20:00', {}, ['Отправить с эффектом', 'Через 1 час', 'Завтра в 9:00']],
  ['in a channel', '2027-01-04T20:00', { type: 'channel' }, ['Через 1 час', 'Завтра в 9:00']],
])('the times on offer: %s', async (_, now, chat, offered) => {
  await open(chat);
  // Just `Date` is faked, so the page's timers go on running.
  vi.useFakeTimers({ now: new Date(now), toFake: ['Date'] });
  hold();
  expect(sheetRows()).toEqual([...offered, 'Выбрать дату и время…']);
});

test('a secret text is never put off', async () => {
  await open({ type: 'secret', secret: true });
  hold();
  // Holding the button offers nothing at all, not even the choice of a date.
  expect(sheetRows()).toEqual([]);
  view.$('[data-act="chat-menu"]')?.click();
  expect(sheetRows()).not.toContain('Отложенные сообщения');
});

test('a text whose answer got lost is put off under the same key, and a new one under its own', async () => {
  await open();
  // Fills the field anew each time, since a successful attempt leaves it empty.
  const putOff = async (end: (asked: Asked) => void) => {
    view.ta!.value = 'Доброе утро';
    hold();
    // The last row picks a date, so the one before it is tomorrow at nine.
    $$('.sheet .action').at(-2)!.click();
    const asked = await service.next('POST /api/chats/7/messages');
    end(asked);
    return asked.body!.key;
  };
  const first = await putOff((asked) => asked.fail());
  await until(() => expect(view.ta!.value).toBe('Доброе утро'));
  expect(first).toBeTruthy();
  // The lost request may have reached the service, so the repetition carries the same key. Once an
  // answer has come, the same words make a new message with a new key.
  expect(await putOff((asked) => asked.answer({}))).toBe(first);
  await until(() => expect($$('.toast').at(-1)?.textContent).toContain('запланировано'));
  expect(await putOff((asked) => asked.answer({}))).not.toBe(first);
});

test('a text that the service refuses to put off is in the field again', async () => {
  await open();
  hold();
  $$('.sheet .action').at(-2)!.click();
  const asked = await service.next('POST /api/chats/7/messages');
  expect(view.ta!.value).toBe('');
  // Hour 33 runs over into the next day: 33 − 24 = 9, so this is tomorrow at 9:00.
  expect(asked.body).toMatchObject({ text: 'Доброе утро', schedule_at: new Date().setHours(33, 0, 0, 0) });
  asked.answer({ error: 'Слишком много отложенных' }, 400);
  await until(() => expect(view.ta!.value).toBe('Доброе утро'));
});

test('the list lets go of what went out, at its time or when it is too late to send it by hand', async () => {
  await open();
  const at = Date.now() + 60_000;
  const waiting = (id: number) => ({ id, type: 'text', text: `№ ${id}`, send_at: at });
  const rows = () => $$('.sched-text').map((row) => row.textContent);
  // Waits for the list's next request, so each call also proves that a reload took place.
  const answer = async (...ids: number[]) => (await service.next('GET /api/chats/7/scheduled')).answer(ids.map(waiting));
  scheduledList(view);
  await answer(1, 2, 3);
  await until(() => expect(rows()).toEqual(['№ 1', '№ 2', '№ 3']));
  // The sent message has an id of its own, 50, so the list can't match it to entry 1 and has to
  // ask again.
  bus.emit('msg:new', { id: 50, chat_id: 7, type: 'text', text: '№ 1', created_at: at, sender: state.me! });
  await answer(2, 3);
  await until(() => expect(rows()).toEqual(['№ 2', '№ 3']));
  $('.sheet [data-act="send"]')!.click();
  // The first button belongs to № 2, which is already gone. The request fails, and the reload
  // after it still removes the row.
  (await service.next('POST /api/scheduled/2/send')).answer({ error: 'Не найдено' }, 404);
  await answer(3);
  await until(() => expect(rows()).toEqual(['№ 3']));
});
