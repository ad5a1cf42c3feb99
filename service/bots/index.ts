import type { Area, Service } from '../base/service';
import { peerOf } from '../chats/members';
import { type Draft, post } from '../messages/posting';
import { userByName } from '../people/names';
import type { UserRow } from '../people/tables';

/** A bot of the service's own. */
export interface Bot extends Pick<UserRow, 'name' | 'username' | 'bio' | 'bot_commands' | 'verified'> {
  /** What it says to whoever writes to it: words, or a whole message. */
  answer?: (service: Service, text: string, user: UserRow) => string | Omit<Draft, 'chat_id' | 'sender_id'>;
}

declare module '../base/service' {
  interface Area {
    bots?: Bot[];
  }
}

declare module '../base/timers' {
  interface Due {
    'bot answers': { chat_id: number; bot: string; user_id: number; text: string };
  }
}

const BOOKS = [
  ['Маленький принц', 'Антуан де Сент-Экзюпери', 'На один вечер и на всю жизнь'],
  ['Понедельник начинается в субботу', 'Аркадий и Борис Стругацкие', 'Для тех, кто любит свою работу'],
  ['Алые паруса', 'Александр Грин', 'Когда нужно немного надежды'],
  ['Трое в лодке, не считая собаки', 'Джером К. Джером', 'Перед походом и вместо похода'],
  ['Вино из одуванчиков', 'Рэй Брэдбери', 'Лето, которое всегда под рукой'],
  ['Дети капитана Гранта', 'Жюль Верн', 'Для тех, кто собирает рюкзак'],
  ['Муми-тролль и комета', 'Туве Янссон', 'С чаем и под пледом'],
];

const bots: Bot[] = [
  {
    name: 'Vantiro Father',
    username: 'botfather',
    bio: 'Здесь появляются на свет боты',
    verified: true,
    answer: () => 'Здравствуйте! Я помогаю создавать ботов. Мастерская ещё строится: загляните позже.',
  },
  {
    name: 'Книжный сверчок',
    username: 'cricket_bot',
    bio: 'Живу за печкой и советую, что почитать',
    bot_commands: [
      { command: 'book', description: 'Достать книгу с полки' },
      { command: 'start', description: 'Познакомиться' },
    ],
    answer: (_, text) => {
      if (text !== '/book')
        return 'Я Книжный сверчок: живу за печкой и советую, что почитать. Нажмите /book, и я что-нибудь достану с полки';
      const [title, writer, line] = BOOKS[Math.floor(Math.random() * BOOKS.length)];
      return `📖 **«${title}»**, ${writer}\n${line}`;
    },
  },
];

/** The bots of all areas, made when they are new. They answer whoever writes to them, and take as long as it takes to type that. */
function start(service: Service): void {
  const { areas, db, events, realtime, timers } = service;
  const known = new Map(areas.flatMap((area) => area.bots ?? []).map((bot) => [bot.username, bot]));
  for (const { answer: _, ...bot } of known.values())
    if (!userByName(db, bot.username)) db.add('users', { ...bot, is_bot: true, color: 3, last_seen: 0 });

  events.on('posted', ({ chat, message }) => {
    const { sender_id: user_id, text = '', type } = message;
    if (chat.type !== 'private' || !user_id || type === 'system') return;
    const bot = db.get('users', peerOf(chat, user_id));
    if (!bot?.is_bot || !known.get(bot.username)?.answer) return;
    realtime.send([user_id], 'typing', { chat_id: chat.id, user_id: bot.id });
    timers.set('bot answers', Date.now() + 700, { chat_id: chat.id, bot: bot.username, user_id, text });
  });

  timers.on('bot answers', ({ chat_id, bot, user_id, text }) => {
    const answer = known.get(bot)?.answer?.(service, text, db.get('users', user_id) as UserRow);
    if (!answer) return;
    post(service, {
      ...(typeof answer === 'string' ? { type: 'text', text: answer } : answer),
      chat_id,
      sender_id: userByName(db, bot)?.id,
    });
  });
}

export default { needs: ['messages'], start, bots, talks: [{ file: 'bot', type: 'private', who: 'anya cricket_bot' }] } satisfies Area;
