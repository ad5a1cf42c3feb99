/*
 * A built-in bot that matches the text it receives against a fixed menu. The name of a dish brings
 * an invoice, and other words bring the menu with a keyboard.
 */
import type { Bot } from '../bots';

interface Dish {
  name: string;
  about: string;
  price: number;
}

/**
 * The names serve as button labels and as the keys that answer looks for, so they must differ from
 * each other.
 */
const MENU: Dish[] = [
  { name: 'Капучино', about: 'Двойной, на овсяном или обычном молоке', price: 260 },
  { name: 'Сырники', about: 'Три штуки, сметана и вишня.\nГотовим десять минут', price: 390 },
  { name: 'Завтрак на двоих', about: 'Сырники, два капучино и апельсиновый сок.\nОставим столик у окна', price: 990 },
];

export const CUP = '/coffee/cup.svg';

/** A bot that takes orders and sends invoices. */
export const COFFEE: Bot = {
  name: 'Кофейня на Заречной',
  username: 'coffee_bot',
  avatar: CUP,
  bio: 'Варим кофе с восьми до полуночи. Закажите здесь и заберите без очереди',
  bot_commands: [{ command: 'menu', description: 'Что сегодня есть' }],
  answer: (_, text) => {
    // Only the exact name counts: "капучино" in lower case brings the menu again.
    const dish = MENU.find(({ name }) => name === text);
    if (dish) return { type: 'invoice', media: { title: dish.name, description: dish.about, photo: CUP, amount: dish.price } };
    return {
      type: 'text',
      text: `Добрый день! Что приготовить?\n${MENU.map(({ name, price }) => `${name} — ${price} ₽`).join('\n')}`,
      reply_markup: {
        keyboard: [...MENU.map(({ name }) => [{ text: name }]), [{ text: 'Забронировать столик', web_app: { url: '/table' } }]],
      },
    };
  },
};
