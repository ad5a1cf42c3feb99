/*
 * Checks which message a password gets, or null if it is accepted, and how the strength meter
 * scores it. Several rows sit just on either side of a rule, such as 8 and 12 digits.
 */
import { expect, test } from 'vitest';
import { pwProblem, pwStrength } from './password';

// In "welcome2027!" the final mark keeps the digits from being cut off, so the popular word is not
// found. The login "io" is too short to be looked for.
test.each([
  ['Qwerty1', '', 'Не короче 8 символов'],
  ['Welcome2027', '', 'Слишком популярный пароль'],
  ['welcome2027!', '', null],
  ['aaaaaaaa', '', 'Одинаковые символы — слишком просто'],
  ['aaaaaaaA', '', null],
  ['58201947', '', 'Только цифры — добавьте буквы'],
  ['582019473316', '', null],
  ['горыморе', '', 'Добавьте цифры, заглавные буквы или символы'],
  ['горыморелето', '', null],
  ['Levin-2027', '@levin', 'Пароль не должен содержать логин'],
  ['io-dachnik', 'io', null],
])('password %s of %s: %s', (password, login, problem) => {
  expect(pwProblem(password, login)).toBe(problem);
});

test('the meter rises with length and variety', () => {
  expect(pwStrength('', 'levin').score).toBe(0);
  expect(pwStrength('582019473316', 'levin')).toEqual({ score: 2, label: 'Нормальный' });
  expect(pwStrength('Морской-Бриз-2027', 'levin')).toEqual({ score: 4, label: 'Надёжный' });
});
