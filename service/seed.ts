import { join, privateChat } from './chats';
import { hashPassword } from './passwords';
import { post } from './posting';
import type { Service } from './service';
import { secret } from './sessions';

/** What a first start begins with. */
export async function seed(service: Service): Promise<void> {
  const { data, log } = service;
  const people = [];
  for (const [username, name, gender] of [
    ['anna', 'Анна Соколова', 'f'],
    ['ilya', 'Илья Ветров', 'm'],
  ] as const) {
    const password = secret(9);
    const user = data.users.put({
      ...{ id: data.store.next('users'), name, username, gender, color: people.length, last_seen: Date.now() },
      email: `${username}@example.org`,
      password: await hashPassword(password),
    });
    privateChat(service, user.id, user.id);
    people.push(user);
    log(`Логин ${username}, пароль ${password}`);
  }
  const [anna, ilya] = people;
  const chat = privateChat(service, anna.id, ilya.id);
  post(service, { chat_id: chat.id, sender_id: ilya.id, type: 'text', text: 'Привет! Как дела?' });
  const group = data.chats.put({ id: data.store.next('chats'), type: 'group', title: 'Поход', color: 2 });
  join(service, group.id, anna.id, { role: 'owner' });
  join(service, group.id, ilya.id);
  post(service, { chat_id: group.id, sender_id: anna.id, type: 'text', text: 'Кто едет в субботу?' });
}
