/*
 * Checks how markup copes with odd characters and broken records.
 */
import { expect, test } from 'vitest';
import { avatar } from './avatar';
import { each, h, html } from './html';

test('a name cannot turn the direction in which it reads', () => {
  const row = h(html`<p title="${'Отчёт \u202Efdp.exe'}">${'Отчёт \u2067fdp.exe'}</p>`);
  expect([row.textContent, row.title]).toEqual(['Отчёт fdp.exe', 'Отчёт fdp.exe']);
});

test('one odd record leaves the others alone', () => {
  // The null makes its drawing throw and is left out, while a title of the wrong type still gives
  // a face.
  const faces = [{ id: 1, title: 'Анна' }, null, { id: 3, title: 7 }] as unknown as { id: number }[];
  expect(html`${each(faces, (face) => avatar(face))}`.toString().match(/data-uid="\d"/g)).toEqual(['data-uid="1"', 'data-uid="3"']);
});
