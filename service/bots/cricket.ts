/*
 * A built-in bot that recommends books from a fixed list. A book is known by its position in the
 * list, and the buttons carry that number in their data, so the bot needs no memory of what it has
 * sent: `press` reads everything from the data. `answer`, `press` and `find` all make their
 * messages with `tell`, so a book looks the same however it was reached.
 */
import { quoted } from '#common/format';
import { folded } from '#common/messages/plaintext';
import type { ReplyMarkup } from '#common/types';
import type { Bot, Saying } from './bot';

/**
 * The order matters: buttons of messages already sent hold positions, so moving or removing a book
 * makes them point to another one.
 */
const BOOKS = [
  ['Маленький принц', 'Антуан де Сент-Экзюпери', 'На один вечер и на всю жизнь'],
  ['Понедельник начинается в субботу', 'Аркадий и Борис Стругацкие', 'Для тех, кто любит свою работу'],
  ['Алые паруса', 'Александр Грин', 'Когда нужно немного надежды'],
  ['Трое в лодке, не считая собаки', 'Джером К. Джером', 'Перед походом и вместо похода'],
  ['Вино из одуванчиков', 'Рэй Брэдбери', 'Лето, которое всегда под рукой'],
  ['Дети капитана Гранта', 'Жюль Верн', 'Для тех, кто собирает рюкзак'],
  ['Муми-тролль и комета', 'Туве Янссон', 'С чаем и под пледом'],
  ['Мастер и Маргарита', 'Михаил Булгаков', 'Никогда не разговаривайте с неизвестными'],
];

/** The buttons below a book. */
export const keysOf = (book: number): ReplyMarkup => ({
  inline_keyboard: [
    [
      { text: 'Следующая', icon: '📚', style: 'primary', callback_data: `next ${book}` },
      { text: 'О чём она?', callback_data: `about ${book}` },
    ],
    [
      { text: 'Посоветовать', switch_inline_query_current_chat: BOOKS[book][0] },
      { text: 'Название', copy_text: { text: BOOKS[book][0] } },
    ],
  ],
});

/**
 * Gives -1 for an unknown title, and `keysOf` fails on that, since there is no such book.
 */
export const bookNamed = (title: string): number => BOOKS.findIndex(([name]) => name === title);

export function tell(book: number): Exclude<Saying, string> {
  const [title, writer, line] = BOOKS[book];
  return { type: 'text', text: `📖 **${quoted(title)}**, ${writer}\n${line}`, reply_markup: keysOf(book) };
}

/**
 * A press on a keyboard button comes back as plain text, so the label is also what `answer`
 * compares with.
 */
const ASK = 'Достать книгу';
const HIDE = 'Убрать кнопки';

/** A bot that recommends books. */
export const CRICKET: Bot = {
  name: 'Книжный сверчок',
  username: 'cricket_bot',
  bio: 'Живу за печкой и советую, что почитать',
  bot_commands: [
    { command: 'book', description: 'Достать книгу с полки' },
    { command: 'start', description: 'Познакомиться' },
  ],
  placeholder: 'Название книги или писатель',

  answer: (_, text) => {
    if (text === '/book' || text === ASK) return tell(Math.floor(Math.random() * BOOKS.length));
    if (text === HIDE) return { type: 'text', text: 'Убрал. Позовёте — /start', reply_markup: { remove_keyboard: true } };
    return {
      type: 'text',
      text: 'Я Книжный сверчок: живу за печкой и советую, что почитать. В любом чате напишите @cricket_bot и название: найду',
      reply_markup: { keyboard: [[{ text: ASK }, { text: HIDE }]] },
    };
  },

  press: (_, { data }) => {
    const [act, book] = data.split(' ');
    // After the last book comes the first: with 8 books, `next 7` gives (7 + 1) % 8 = 0.
    if (act === 'next') return { edit: tell((Number(book) + 1) % BOOKS.length) };
    const [title, writer, line] = BOOKS[Number(book)];
    return { answer: { text: `${quoted(title)}, ${writer}. ${line}. Остальное — на первой странице`, show_alert: true } };
  },

  // Only the book's side is folded here, so the words must come folded already. Positions are
  // taken before the filter and stay right for the books that are left.
  find: (_, words) =>
    BOOKS.map(([title, description], book) => ({
      id: String(book),
      type: 'article' as const,
      title,
      description,
      message: tell(book),
    })).filter(({ title, description }) => folded(`${title} ${description}`).includes(words)),
};
