/*
 * Turns short texts into files, cuts them with cutFiles and writes the batches back as text, so
 * that each case of the table compares kinds, order, album sizes and the caption's place in one
 * string.
 */
import { expect, test } from 'vitest';
import { type BatchOptions, cutFiles } from './batches';

const TYPES: Record<string, string> = { jpg: 'image/jpeg', gif: 'image/gif', mp4: 'video/mp4', pdf: 'application/pdf' };

/** "12 jpg, pdf" as files. */
const filesOf = (list: string): File[] =>
  list.split(', ').flatMap((entry) => {
    const [count, ending] = entry.includes(' ') ? entry.split(' ') : ['1', entry];
    return Array.from({ length: Number(count) }, (_, i) => new File(['x'], `${i}.${ending}`, { type: TYPES[ending] }));
  });

// 21 pictures are cut at 0, 10 and 20; the one left over goes as an image, since an album needs at
// least two files.
test.each<[files: string, options: BatchOptions, messages: string]>([
  ['jpg', {}, 'image+'],
  ['mp4', {}, 'video+'],
  ['2 jpg', {}, 'album 2+'],
  ['21 jpg', {}, 'album 10+, album 10, image'],
  ['23 jpg', {}, 'album 10+, album 10, album 3'],
  ['10 jpg, mp4', {}, 'album 10+, video'],
  ['pdf, 2 jpg', {}, 'album 2+, file'],
  ['3 pdf', {}, 'file+, file, file'],
  ['gif', {}, 'gif+'],
  ['2 gif', {}, 'gif+, gif'],
  ['gif, jpg, pdf', {}, 'gif, image+, file'],
  ['gif, pdf', {}, 'gif, file+'],
  ['2 jpg, gif', { asFile: true }, 'file+, file, file'],
  ['3 jpg', { once: true }, 'image+, image, image'],
  ['gif', { once: true }, 'image+'],
  ['gif, jpg', { price: 50 }, 'album 2+'],
  // A view-once picture sent as a file could be kept by the receiver.
  ['jpg, pdf', { once: true, asFile: true }, 'image+, file'],
])('%s with %o go as %s', (files, options, messages) => {
  const cut = cutFiles(filesOf(files), options, 'Подпись');
  // The plus marks the batch that bears the caption. The others have an empty one, which adds
  // nothing, so a caption given twice or to the wrong batch fails the comparison.
  const shown = cut.map(({ type, files, caption }) => `${type}${type === 'album' ? ` ${files.length}` : ''}${caption && '+'}`);
  expect(shown.join(', ')).toBe(messages);
});
