/*
 * Checks the keys by which phone numbers and email addresses are compared, and how a phone field
 * that already begins with "+7" is read. Tables run many spellings through each function, with
 * null for input that is refused.
 */
import { expect, test } from 'vitest';
import { normEmail, normPhone, typedPhone } from './contactkeys';

test.each([
  ['+7 (900) 123-45-67', '79001234567'],
  ['8 900 123-45-67', '79001234567'],
  ['900 123 45 67', '79001234567'],
  ['+8 900 123-45-67', '89001234567'],
  ['495 123-45-67', '4951234567'],
  ['112', null],
  ['+1234567890123456', null],
  ['', null],
])('the number "%s" is compared as %s', (written, key) => {
  expect(normPhone(written)).toBe(key);
});

// A repeated 8 or 7 after the country code makes 12 digits, and that extra one is dropped.
// 77011234567 has only 11, so its second 7 belongs to the number and stays.
test.each([
  ['+7 8 900 123-45-67', '79001234567'],
  ['+7 +7 900 123-45-67', '79001234567'],
  ['+7 900 123-45-67', '79001234567'],
  ['+7 701 123-45-67', '77011234567'],
  ['+7 ', null],
])('"%s", typed after the country, is %s', (typed, phone) => {
  expect(typedPhone(typed)).toBe(phone);
});

test.each([
  [' Lena@Example.ORG ', 'lena@example.org'],
  ['lena@example', null],
  ['two words@example.org', null],
  ['a@b@c.org', null],
])('the address "%s" is compared as %s', (written, key) => {
  expect(normEmail(written)).toBe(key);
});
