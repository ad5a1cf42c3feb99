import { expect, test } from 'vitest';
import type { Chat, FolderRule } from '#core/types';
import { inFolder } from './folders';

const person = { id: 7, name: 'Марина' };
const chat = (fields: Partial<Chat>): Chat => ({ id: 1, type: 'private', title: '', ...fields });

test.each<[string, Chat, FolderRule[], boolean]>([
  ['a person', chat({ peer: person }), ['private'], true],
  ['a bot is no person', chat({ peer: { ...person, is_bot: true } }), ['private'], false],
  ['a bot', chat({ peer: { ...person, is_bot: true } }), ['group', 'bot'], true],
  ['saved messages', chat({ saved: true }), ['private'], true],
  [
    'a secret chat only counts as unread',
    chat({ type: 'secret', peer: person, unread: 0 }),
    ['private', 'group', 'channel', 'bot', 'unread'],
    false,
  ],
  ['unread', chat({ type: 'channel', unread: 3 }), ['unread'], true],
])('%s', (_name, given, types, accepted) => {
  expect(inFolder(given, { id: 'a', name: 'A', chats: [], types })).toBe(accepted);
  expect(inFolder(given, { id: 'a', name: 'A', chats: [given.id], types })).toBe(true);
});
