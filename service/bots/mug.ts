import type { Bot } from './bot';

const PLACES = ['у костра', 'в лодке', 'в рюкзаке Глеба', 'на пне, где и была', 'у Тимура в руке'];

/** A bot that somebody has made for their friends. */
export const MUG: Bot = {
  name: 'Где кружка',
  username: 'kruzhka_bot',
  bio: 'Знаю, где кружка Тимура. Почти всегда',
  answer: (_, text) => `Кружка ${PLACES[text.length % PLACES.length]}.`,
};
