/*
 * Creates a server from a request: stores the chat, fills it from a template, makes the creator
 * its owner and posts a note about it. Channels become `topics` rows, while the categories and the
 * place of the general channel are kept in the chat row. The steps build on each other: channels
 * and colour need the chat's id, and the record for the creator is built last, from the finished
 * row.
 */
import { quoted } from '#common/format';
import { LENGTHS } from '#common/limits';
import type { ChannelKind } from '#common/records/server';
import * as check from '../base/check';
import type { Service } from '../base/service';
import { chatFor } from '../chatlist/records';
import { join } from '../chats/members';
import type { ChatRow } from '../chats/tables';
import { note, verb } from '../messages/posting';
import { freeName } from '../people/names';
import type { UserRow } from '../people/tables';
import { uploadedFace } from '../uploads/files';

type Channel = [kind: ChannelKind, title: string];

/** Channels of new servers, by category. The general channel comes before them. */
const TEMPLATES: Record<string, Record<string, Channel[]>> = {
  gaming: {
    Информация: [
      ['announce', 'объявления'],
      ['text', 'поиск-тиммейтов'],
    ],
    Голосовые: [
      ['voice', 'Лобби'],
      ['voice', 'Отряд 1'],
      ['voice', 'Отряд 2'],
      ['video', 'Стрим'],
    ],
  },
  community: {
    Информация: [
      ['announce', 'объявления'],
      ['announce', 'правила'],
    ],
    Общение: [
      ['text', 'болталка'],
      ['text', 'вопросы'],
    ],
    Голосовые: [
      ['voice', 'Общий'],
      ['video', 'Видео'],
    ],
  },
  friends: {
    Чаты: [['text', 'мемы']],
    Голосовые: [
      ['voice', 'Тусовка'],
      ['video', 'Кино-вечер'],
    ],
  },
  study: {
    Учёба: [
      ['text', 'вопросы'],
      ['text', 'материалы'],
    ],
    Голосовые: [['video', 'Конференция']],
  },
  empty: { Голосовые: [['voice', 'Голосовой']] },
};

/** Adds the channels of a template to a new server. */
export function furnish({ db }: Service, chat: ChatRow, template: string): ChatRow {
  // Place 1 belongs to the general channel, and `++position` counts before it is used, so the
  // first template channel gets 2. The count runs on across categories: in `gaming`, the
  // information channels get 2 and 3 and the voice category 4 to 7.
  let position = 1;
  for (const [category, channels] of Object.entries(TEMPLATES[template]))
    for (const [kind, title] of channels) db.add('topics', { chat_id: chat.id, title, kind, category, position: ++position });
  // Stores the categories in the order in which the template lists them. Callers must go on with
  // the returned row, which includes this change.
  return db.change('chats', chat, { categories: Object.keys(TEMPLATES[template]).map((name) => ({ name })), general: { position: 1 } });
}

export function making(service: Service): void {
  const { db, realtime, routes } = service;

  routes.keyed('POST /api/servers', ({ me, body }: { me: UserRow; body: Record<string, unknown> }) => {
    const is_public = check.flag(body.is_public, 'Публичность');
    // `furnish` looks the template up by this name and would throw on an unknown one, so the name
    // is checked before anything is stored.
    const template = check.oneOf(body.template, Object.keys(TEMPLATES), 'Шаблон');
    const made = db.add('chats', {
      type: 'group',
      title: check.text(body.title, 'Название сервера', LENGTHS.title, 1),
      description: check.text(body.description, 'Описание', LENGTHS.about),
      username: is_public ? freeName(db, body.username, 'Публичная ссылка') : null,
      avatar: uploadedFace(service, body.avatar, /^image\//, 'Иконка'),
      is_public,
      forum: true,
      server: true,
    });
    // The colour comes from the id, which exists only after the insert, hence a second write. The
    // result is 0 to 7: id 21 gives 5.
    const chat = furnish(service, db.change('chats', made, { color: made.id % 8 }), template);
    join(service, chat.id, me.id, { role: 'owner' });
    note(service, chat.id, `${me.name} ${verb(me, 'создал')} сервер ${quoted(chat.title)}`);
    const record = chatFor(service, chat, me.id);
    realtime.send([me.id], 'chat', record);
    return { chat: record };
  });
}
