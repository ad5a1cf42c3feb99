/*
 * Runs two stories over the network against a real service: a support conversation from first
 * question to reopened ticket, and a bug report from filing to deletion. The steps of each story
 * build on one another, so their order matters. Waiting with `hear` for a message or frame makes
 * sure that the service has got that far before the next step.
 */
import { expect, test } from 'vitest';
import type { BugReports, SupportTicket, TicketRow } from '#common/records/admin';
import type { Message } from '#common/types';
import { roleFields } from '../duty/roles';
import { newcomer, type Person, service, useService } from '../testing';

useService();

/**
 * The role is written straight into the user's row, after the sign-up and without any admin route.
 */
async function employed(role: 'admin' | 'support'): Promise<Person> {
  const person = await newcomer();
  service.db.change('users', service.db.get('users', person.me.id)!, roleFields(role));
  return person;
}

test('who asks the support is greeted once, answered in its name, and opens the ticket again', async () => {
  const [anna, timur] = [await (await newcomer()).listen(), await (await employed('support')).listen()];
  const { id: support } = await anna.get<{ id: number }>('/api/support/bot');
  const chat = await anna.post<{ id: number }>('/api/chats/private', { user_id: support });
  // The first data have questions of others.
  const list = async (status: string) =>
    (await timur.get<TicketRow[]>(`/api/admin/support?status=${status}`)).filter(({ user }) => user?.id === anna.me.id);
  const from = (text: string) =>
    anna.hear<Message>('message', (message) => message.sender?.id === support && !!message.text?.includes(text));
  const path = `/api/admin/support/${anna.me.id}`;

  await anna.say(chat.id, 'Где мой подарок?');
  await timur.hear('support', ({ user_id }: { user_id: number }) => user_id === anna.me.id);
  // Waiting for the greeting fixes the order of the thread: question, greeting, second question.
  // The check of senders below depends on it.
  await from('Спасибо, что написали');
  expect((await list('open'))[0].last_text).toBe('Где мой подарок?');
  await anna.say(chat.id, 'Ау');
  // Three messages exist by now, but unread is 2, because the greeting was sent by the support
  // account and not by Anna.
  expect(await list('open')).toMatchObject([{ user: { id: anna.me.id }, last_text: 'Ау', unread: 2 }]);
  const { messages, ticket, bot_id } = await timur.get<SupportTicket>(path);
  expect([messages.map(({ sender }) => sender?.id === bot_id), ticket.status]).toEqual([[false, true, false], 'open']);
  // Reading the ticket above moved `seen` to its newest message, so nothing is left unread.
  expect((await list('open'))[0].unread).toBe(0);

  await timur.post(path, { text: 'Уже в пути', key: 'a' });
  // The same key is sent twice on purpose; the thread must hold this reply once, which is checked
  // further down.
  await timur.post(path, { text: 'Уже в пути', key: 'a' });
  await from('Уже в пути');
  await timur.post(path, { close: true });
  expect([await list('open'), (await list('closed')).length]).toEqual([[], 1]);
  await anna.say(chat.id, 'Спасибо, пришёл');
  // Writing into a closed ticket opens it again. Only the new message is unread: the earlier two
  // were seen, and the staff's reply doesn't count.
  expect((await list('open'))[0]).toMatchObject({ last_text: 'Спасибо, пришёл', unread: 1 });
  const after = await timur.get<SupportTicket>(path);
  expect(after.messages.filter(({ text }) => text === 'Уже в пути')).toHaveLength(1);

  // The staff sees when a message was deleted.
  timur.frames.length = 0;
  // The frames were emptied just before, so those already received for this ticket can't satisfy
  // the wait that follows.
  await anna.post('/api/messages/delete', { ids: [after.messages.at(-1)!.id], for_all: true });
  await timur.hear('support', ({ user_id }: { user_id: number }) => user_id === anna.me.id);
});

test('whoever has found a fault hears what becomes of it', async () => {
  const [anna, ilya] = [await (await newcomer()).listen(), await employed('admin')];
  const told = { text: 'Кнопка не нажимается', app_version: '1', device: 'Веб', key: 'a' };
  const { id } = await anna.post<{ id: number }>('/api/bugs', told);
  // Repeating the request with the same key must give back the first report's id instead of filing
  // a second one.
  expect(await anna.post('/api/bugs', told)).toEqual({ id });
  const found = () => ilya.get<BugReports>('/api/admin/bugs?status=work');
  await ilya.post(`/api/admin/bugs/${id}`, { status: 'work' });
  // Somebody else of the staff still sees it as new.
  expect((await ilya.ask('POST', `/api/admin/bugs/${id}`, { status: 'rejected', was: 'new' })).status).toBe(409);
  await ilya.post(`/api/admin/bugs/${id}`, { reply: 'Какая?' });
  expect(await found()).toMatchObject({ list: [{ id, reply: 'Какая?', user: { id: anna.me.id } }], counts: { work: 1 } });
  // `hear` looks through the frames received so far before it waits, so both messages are found
  // although they were sent several steps earlier.
  for (const text of [`№${id}: уже работаем`, 'Какая?']) await anna.hear<Message>('message', (message) => !!message.text?.includes(text));
  expect((await ilya.ask('POST', `/api/admin/bugs/${id}`, { status: 'lost' })).status).toBe(400);
  await ilya.ask('DELETE', `/api/admin/bugs/${id}`);
  expect(await found()).toMatchObject({ list: [] });
});
