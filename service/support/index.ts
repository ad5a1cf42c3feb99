import type { Area } from '../base/service';
import type { Bot } from '../bots/index';
import { userByName } from '../people/names';
import type { UserRow } from '../people/tables';

/** Whoever needs help writes to this account. */
const SUPPORT: Bot = {
  name: 'Vantiro · Поддержка',
  username: 'vantiro_support',
  bio: 'Отвечаем на вопросы о Vantiro',
  verified: true,
  answer: () => 'Спасибо, что написали! Мы прочитаем сообщение и ответим здесь же.',
};

export default {
  needs: ['bots'],
  bots: [SUPPORT],
  start({ db, routes }) {
    routes.on('GET /api/support/bot', () => ({ id: (userByName(db, SUPPORT.username) as UserRow).id }));
  },
} satisfies Area;
