/*
 * Checks the wording of privacy rules, with and without a stored audience.
 */
import { expect, test } from 'vitest';
import { privacyLabel } from './privacylabel';

/**
 * Four allowed and one denied, so that swapped numbers would show.
 */
const exc = { messages: { allow: [1, 2, 3, 4], deny: [5] } };

test.each([
  ['birthday', {}, 'Мои друзья'],
  ['messages', {}, 'Все'],
  ['messages', { messages: 'contacts', exc }, 'Мои контакты (−1, +4)'],
  ['messages', { exc }, 'Все (−1)'],
  ['messages', { messages: 'nobody', exc }, 'Никто (+4)'],
  ['calls', { exc }, 'Все'],
] as const)('the rule "%s" of %j reads "%s"', (rule, privacy, label) => {
  expect(privacyLabel(rule, privacy as never)).toBe(label);
});
