/*
 * Drives the undo history as an editor would: every new text is noted, and every returned edit is
 * applied to the current text and noted as well.
 */
import { expect, test } from 'vitest';
import type { Edit } from './typing';
import { Undo } from './undo';

test('a text goes back word by word, and forth again until something else is written', () => {
  const undo = new Undo('');
  let now = '';
  const write = (text: string) => {
    now = text;
    undo.note(now, [0, 0], [0, 0]);
  };
  // Noting an applied edit adds no step, since the history already holds that text.
  const turned = (edit?: Edit) => {
    if (edit) write(now.slice(0, edit.from) + edit.text + now.slice(edit.to));
    return now;
  };
  const type = (letters: string) => [...letters].forEach((letter) => void write(now + letter));

  type('let a');
  write('  let a\n  😀');
  write('  let a\n  😁');
  // An emoji consists of two surrogates, which belong together.
  expect(undo.back()).toMatchObject({ text: '😀' });
  expect(turned(undo.again())).toBe('  let a\n  😁');
  expect(['back', 'back', 'back', 'back', 'back'].map(() => turned(undo.back()))).toEqual(['  let a\n  😀', 'let a', 'let ', '', '']);
  expect([turned(undo.again()), turned(undo.again())]).toEqual(['let ', 'let a']);
  // Writing after an undo drops the undone steps, and the three deletions join into one.
  for (const left of ['let ', 'let', 'le']) write(left);
  expect(turned(undo.again())).toBe('le');
  expect(turned(undo.back())).toBe('let a');
});
