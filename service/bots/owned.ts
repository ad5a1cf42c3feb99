import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { tellOthers } from '../people/presence';
import { uploadedFace } from '../uploads/files';
import type { Bot } from './bot';

declare module '../people/tables' {
  interface UserRow {
    /** Whose bot it is. The service's own have nobody. */
    owner_id?: number;
  }
}

const PLACES = ['у костра', 'в лодке', 'в рюкзаке Глеба', 'на пне, где и была', 'у Тимура в руке'];

/** A bot that somebody has made for their friends. */
export const MUG: Bot = {
  name: 'Где кружка',
  username: 'kruzhka_bot',
  bio: 'Знаю, где кружка Тимура. Почти всегда',
  answer: (_, text) => `Кружка ${PLACES[text.length % PLACES.length]}.`,
};

/** What the owner of a bot decides about it. */
export function owned(service: Service): void {
  const { db, routes } = service;

  routes.on('PATCH /api/bots/:id', ({ me, id, body }) => {
    const bot = db.get('users', id);
    if (!bot?.is_bot || bot.owner_id !== me.id) refuse(404, 'У вас нет такого бота');
    const changed = db.change('users', bot, {
      ...('name' in body && { name: check.text(body.name, 'Имя бота', 64, 1) }),
      ...('description' in body && { bot_description: check.text(body.description, 'Описание', 500) }),
      ...('avatar' in body && { avatar: uploadedFace(service, body.avatar, /^image\//, 'Аватарка') }),
    });
    tellOthers(service, changed);
  });
}
