/*
 * Checks how the words of a draft are split into readable text and names, with one table row for
 * each shape of message. The comparison is exact, so it also fixes the order in which the words
 * are joined.
 */
import { expect, test } from 'vitest';
import type { Draft } from './posting';
import { wordsIn } from './saying';

/**
 * The `url` key matters: with it, media count as a file and the name goes to `names` instead of
 * `text`.
 */
const file = { url: '/uploads/a.jpg', mime: 'image/jpeg', size: 1 };

// Fields left out of a draft stay undefined, so the row with buttons also covers the default type
// and missing media.
test.each<[what: string, draft: Partial<Draft>, text: string, names: string]>([
  ['a file', { type: 'file', text: 'Вот', media: { ...file, name: 'план.docx', scan: 'clean' } }, 'Вот', 'план.docx'],
  ['a song', { type: 'audio', media: { ...file, name: 'a.mp3', title: 'Река', performer: 'Хор' } }, '', 'a.mp3\nРека\nХор'],
  ['a photo, whose name nobody sees', { type: 'image', media: { ...file, name: 'evil.example' } }, '', ''],
  ['a quiz', { type: 'poll', media: { question: 'а', options: [{ text: 'б' }], explanation: 'в' } }, 'а\nб\nв', ''],
  ['what was passed on', { type: 'text', text: 'а', forward_from: { name: 'Канал' } }, 'а', 'Канал'],
  [
    'buttons below the message and below the field',
    {
      reply_markup: {
        inline_keyboard: [[{ text: 'а', url: 'https://b.example' }], [{ text: 'в', copy_text: { text: 'г' } }]],
        keyboard: [[{ text: 'д', style: 'primary' }]],
      },
    },
    'а\nв\nг\nд\nhttps://b.example',
    '',
  ],
  ['a kind that is new here', { type: 'dice', media: { verse: { lines: ['а', 'б'] } } as object }, 'а\nб', ''],
])('all words of %s are looked at', (_, draft, text, names) => {
  expect(wordsIn(draft)).toEqual({ text, names });
});
