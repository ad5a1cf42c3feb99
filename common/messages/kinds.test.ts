/*
 * Runs sample messages through the three permission checks and `labelOf`, with the permissions a
 * row expects written as one string of words.
 */
import { expect, test } from 'vitest';
import type { Message } from '../types';
import { canEdit, canForward, canSave, labelOf } from './kinds';

const url = '/uploads/a';

// The kind `constructor` is also an inherited property of every plain object. Its row fails if
// kinds are looked up without `own`.
test.each<[about: string, message: Partial<Message>, can: string]>([
  ['a text', { type: 'text' }, 'edit forward'],
  ['a photo', { type: 'image', media: { url } }, 'edit forward save'],
  ['a photo that opens once', { type: 'image', media: { url, once: true } }, ''],
  ['a photo without its file', { type: 'image', media: {} }, 'edit forward'],
  ['a paid photo', { type: 'image', price: 50, media: { url } }, 'edit save'],
  ['a call', { type: 'call' }, 'forward'],
  ['a giveaway', { type: 'giveaway' }, ''],
  ['a transfer', { type: 'transfer' }, ''],
  ['an invoice', { type: 'invoice' }, ''],
  ['a line of the service', { type: 'system' }, ''],
  ['a newer kind', { type: 'constructor' as 'text' }, 'forward'],
])('%s', (_, given, can) => {
  const message = given as Message;
  const all = { edit: canEdit(message), forward: canForward(message), save: canSave(message) };
  // The words of a row must stand in the order of `all`: edit, forward, save. For '' the split
  // gives [''], which the filter empties.
  expect(Object.entries(all).flatMap(([name, yes]) => (yes ? name : []))).toEqual(can.split(' ').filter(Boolean));
  expect(labelOf(message)).toBeTypeOf('string');
});
