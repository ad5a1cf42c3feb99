import * as check from '../base/check';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import type { Bot } from '../bots/index';
import { privateChat } from '../chats/members';
import { post } from '../messages/posting';
import { userByName } from '../people/names';
import type { UserRow } from '../people/tables';
import { uploaded } from '../uploads/files';

/** Whoever needs help writes to an account, and whoever has found a fault sends a report. */

interface BugRow {
  id: number;
  user_id: number;
  text: string;
  /** Pictures of the screen. */
  images: string[];
  app_version: string;
  device: string;
  created_at: number;
}

declare module '../base/database' {
  interface Tables {
    bugs: BugRow;
  }
}

const steps: Step[] = [
  `CREATE TABLE bugs (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     text TEXT NOT NULL,
     images JSON NOT NULL,
     app_version TEXT NOT NULL,
     device TEXT NOT NULL,
     created_at INTEGER NOT NULL
   );
   CREATE INDEX bugs_by_user ON bugs (user_id);`,
];

export const SUPPORT: Bot = {
  name: 'Vantiro · Поддержка',
  username: 'vantiro_support',
  bio: 'Отвечаем на вопросы о Vantiro',
  verified: true,
  answer: () => 'Спасибо, что написали! Мы прочитаем сообщение и ответим здесь же.',
};

const MOST_IMAGES = 6;

function start(service: Service): void {
  const { db, routes } = service;
  const support = () => userByName(db, SUPPORT.username) as UserRow;

  routes.on('GET /api/support/bot', () => ({ id: support().id }));

  routes.on('POST /api/bugs', ({ me, body }) => {
    const { id } = db.add('bugs', {
      user_id: me.id,
      text: check.text(body.text, 'Описание ошибки', 4000, 10),
      images: check.list(body.images ?? [], 'Скриншоты', MOST_IMAGES).map((url) => uploaded(service, url).url),
      app_version: check.text(body.app_version, 'Версия', 50),
      device: check.text(body.device, 'Устройство', 200),
      created_at: Date.now(),
    });
    const sender_id = support().id;
    const text = `Получили ваше сообщение об ошибке №${id}. Разберёмся и напишем сюда.`;
    post(service, { chat_id: privateChat(service, sender_id, me.id).id, sender_id, type: 'text', text });
    return { id };
  });
}

export default { needs: ['bots', 'uploads'], steps, start, bots: [SUPPORT] } satisfies Area;
