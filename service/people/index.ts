import { mostOf } from '../../www/app/core/limits';
import type { Folder, FolderRule, TypingKind } from '../../www/app/core/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Area, Service } from '../base/service';
import { mayMeet, ownChat } from '../chats/access';
import { listeners, peerOf, seeing } from '../chats/members';
import { need, topicOf } from '../chats/rights';
import { birthDate } from './birth';
import { presence, tellOthers } from './presence';
import { changedPrivacy, isOpen, takesMessages } from './privacy';
import { faceOf, meOf, userFor } from './records';
import { seedPeople } from './seed';
import { steps, type UserRow } from './tables';

const RULES: FolderRule[] = ['private', 'group', 'channel', 'bot', 'unread'];
const DOINGS: TypingKind[] = ['text', 'voice', 'video', 'upload'];

function folder(value: unknown): Folder {
  const { id, name, emoji, chats, types } = check.fields(value, 'Папка');
  const rules = check.list(types ?? [], 'Правила папки', 10);
  return {
    id: check.text(id, 'Папка', 32, 1),
    name: check.text(name, 'Название папки', 24, 1),
    emoji: check.text(emoji, 'Значок папки', 32),
    chats: check.ids(chats, 'Чаты папки', 1000),
    types: RULES.filter((rule) => rules.includes(rule)),
  };
}

function start(service: Service): void {
  const { db, events, realtime, routes } = service;
  presence(service);

  routes.on('GET /api/me', ({ me }) => meOf(service, me));

  routes.on('PATCH /api/me', ({ me, body }) => {
    const changes: Partial<UserRow> = {
      ...('name' in body && { name: check.text(body.name, 'Имя', 81, 1) }),
      ...('gender' in body && { gender: check.oneOf(body.gender, ['m', 'f'], 'Пол') }),
      ...('birth_date' in body && { birth_date: birthDate(body.birth_date) }),
      ...('city' in body && { city: check.text(body.city, 'Город', 60) || null }),
      ...('privacy' in body && { privacy: changedPrivacy(me, body.privacy) }),
    };
    events.tell('me change', { me, body, changes });
    const user = db.change('users', me, changes);
    tellOthers(service, user);
    realtime.send([me.id], 'me:refresh', {});
    return meOf(service, user);
  });

  /** The people whom somebody has excepted from their rules. */
  routes.on('GET /api/me/privacy/exceptions', ({ me }) => {
    const peopleOf = (ids: number[]) => ids.flatMap((id) => db.get('users', id) ?? []).map((user) => userFor(service, user, me.id));
    const rules = Object.entries(me.privacy?.exc ?? {});
    return Object.fromEntries(rules.map(([rule, { allow, deny }]) => [rule, { allow: peopleOf(allow), deny: peopleOf(deny) }]));
  });

  routes.on('PUT /api/me/folders', ({ me, body }) => {
    const folders = check.list(body.folders, 'Папки', 30).map(folder);
    const most = mostOf('folders', faceOf(service, me).premium);
    // Folders from the time of a subscription stay.
    if (folders.length > Math.max(most, me.folders?.length ?? 0)) refuse(403, `Можно создать до ${most} папок`);
    db.change('users', me, { folders });
    realtime.send([me.id], 'me:refresh', {});
    return { folders };
  });

  // Somebody who takes messages of few people only can be answered by those to whom they write.
  events.on('posted', ({ chat, message }) => {
    const sender = chat.pair ? db.get('users', message.sender_id) : undefined;
    const peer = sender && peerOf(chat, sender.id);
    if (!peer || isOpen(sender, 'messages') || !realtime.online(peer)) return;
    realtime.send([peer], 'chat', { id: chat.id, write_restricted: !takesMessages(service, sender, peer, chat.id) });
  });

  realtime.hear('typing', ({ me, body }) => tellDoing(service, me, body));
}

/** Tells the others in a chat what somebody is doing there: writing, recording. */
export function tellDoing(service: Service, me: UserRow, body: Body): void {
  const { chat, member } = ownChat(service, check.id(body.chat_id, 'Чат'), me);
  mayMeet(service, chat, member);
  const topic = topicOf(chat, { topic_id: body.topic_id ? check.id(body.topic_id, 'Тема') : undefined });
  need(service, chat, member, 'send_messages', undefined, topic);
  const kind = check.oneOf(body.kind ?? 'text', DOINGS, 'Занятие');
  const others = seeing(service, chat.id, topic, listeners(service, chat.id)).filter((id) => id !== me.id);
  service.realtime.send(others, 'typing', { chat_id: chat.id, user_id: me.id, name: me.name, kind });
}

export default { steps, start, seed: seedPeople } satisfies Area;
