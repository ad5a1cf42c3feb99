/*
 * Checks the greeting at the hours where its words change, with a full name cut to its first word
 * and with none.
 */
import { expect, test } from 'vitest';
import { greeting } from './home';

test.each([
  [0, 'Доброй ночи'],
  [4, 'Доброй ночи'],
  [5, 'Доброе утро'],
  [12, 'Добрый день'],
  [17, 'Добрый день'],
  [18, 'Добрый вечер'],
])('at %i o’clock one says "%s"', (hour, words) => {
  expect(greeting(hour, 'Аня Ветрова')).toBe(`${words}, Аня 👋`);
  expect(greeting(hour)).toBe(`${words} 👋`);
});
