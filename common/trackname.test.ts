/*
 * Runs the track name parser over a table of tags and file names, comparing title and performer
 * together.
 */
import { expect, test } from 'vitest';
import { parseName } from './trackname';

// Only the first spaced dash splits, so "б - в" stays whole; a dash at index 0 splits nothing,
// leaving " - Кукушка" untrimmed.
test.each([
  [{ name: 'Кино - Кукушка.mp3' }, 'Кукушка', 'Кино'],
  [{ name: 'а  —  б - в.ogg' }, 'б - в', 'а'],
  [{ name: 'Кино-Кукушка' }, 'Кино-Кукушка', ''],
  [{ name: 'моя_песня.MP3' }, 'моя песня', ''],
  [{ name: 'Соната No. 5' }, 'Соната No. 5', ''],
  [{ name: ' - Кукушка' }, ' - Кукушка', ''],
  [{}, 'Аудио', ''],
  [{ name: '.mp3' }, 'Аудио', ''],
  [{ name: 'Кино - .mp3' }, 'Аудио', 'Кино'],
  [{ name: 'Кино - Кукушка.mp3', title: 'Апрель' }, 'Апрель', ''],
])('%o', (file, title, performer) => {
  expect(parseName(file)).toEqual({ title, performer });
});
