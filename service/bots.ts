/*
 * Creates the accounts of the built-in bots at the start and answers private messages to them. A
 * reader added to the service sees the messages, finds the bot among the members of the chat,
 * shows it as typing and posts its answer a moment later. Accounts and answers are linked by
 * username alone.
 */
import type { UserRow } from './data';
import { post } from './posting';
import type { Reader, Service } from './service';

/** The service's own bots. */

const BOOKS = [
  ['Маленький принц', 'Антуан де Сент-Экзюпери', 'На один вечер и на всю жизнь'],
  ['Понедельник начинается в субботу', 'Аркадий и Борис Стругацкие', 'Для тех, кто любит свою работу'],
  ['Алые паруса', 'Александр Грин', 'Когда нужно немного надежды'],
  ['Трое в лодке, не считая собаки', 'Джером К. Джером', 'Перед походом и вместо похода'],
  ['Вино из одуванчиков', 'Рэй Брэдбери', 'Лето, которое всегда под рукой'],
  ['Дети капитана Гранта', 'Жюль Верн', 'Для тех, кто собирает рюкзак'],
  ['Муми-тролль и комета', 'Туве Янссон', 'С чаем и под пледом'],
];

/**
 * The part of a bot that goes into its user row, plus `answer`, which stays in the code. A bot
 * without `answer` keeps silent.
 */
interface Bot extends Pick<UserRow, 'name' | 'username' | 'bio' | 'bot_commands' | 'verified'> {
  answer?: (text: string) => string;
}

const BOTS: Bot[] = [
  { name: 'Vantiro · Безопасность', username: 'vantiro_security', bio: 'Коды для входа и сообщения о безопасности', verified: true },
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
    answer: (text) => {
      // Only the exact text counts. `/start`, `/book` with a space after it and an empty text all
      // get the introduction.
      if (text !== '/book')
        return 'Я Книжный сверчок: живу за печкой и советую, что почитать. Нажмите /book, и я что-нибудь достану с полки';
      // Math.random() stays below 1, so the index runs from 0 to 6 for the seven books.
      const [title, writer, line] = BOOKS[Math.floor(Math.random() * BOOKS.length)];
      return `📖 **«${title}»**, ${writer}\n${line}`;
    },
  },
];

/** The account from which codes come to the devices that are signed in. */
export const security = ({ data }: Service): UserRow => data.userByName('vantiro_security') as UserRow;

/** Bots answer whoever writes to them, and take as long as it takes to type that. */
const listen =
  (service: Service): Reader =>
  (chat, message) => {
    const { data, realtime, after } = service;
    if (chat.type !== 'private' || chat.saved || message.type === 'system') return;
    const bot = [...data.membersOf(chat.id).keys()].map((id) => data.users.get(id)).find((user) => user?.is_bot);
    const answer = BOTS.find((one) => one.username === bot?.username)?.answer;
    // The bot's own messages end here, otherwise each answer could call for another one.
    if (!bot || !answer || message.sender_id === bot.id) return;
    realtime.send([message.sender_id as number], 'typing', { chat_id: chat.id, user_id: bot.id });
    // A message without text, such as a picture, is answered as if it were empty.
    after(700, () => post(service, { chat_id: chat.id, sender_id: bot.id, type: 'text', text: answer(message.text ?? '') }));
  };

/**
 * Has to run before `security` is used, since that casts the result of its search and would hide a
 * missing account.
 */
export function bots(service: Service): void {
  const { data } = service;
  for (const { answer: _, ...bot } of BOTS) {
    // Existing accounts are left as they are, so a new name or bio in BOTS doesn't reach them. A
    // changed `answer` does, because it is looked up for each message.
    if (!data.userByName(bot.username)) data.users.put({ ...bot, id: data.store.next('users'), is_bot: true, color: 3, last_seen: 0 });
  }
  service.readers.push(listen(service));
}
