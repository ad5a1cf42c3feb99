/*
 * Checks where a click ends up when its row moves, is rebuilt or vanishes between press and
 * release. Each case puts three rows with like buttons under `data-moves`, changes the first on
 * mousedown and compares the actions heard with those expected. Importing `passPress` also
 * installs the window listeners that redirect the click.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { onActs } from './actions';
import { $, h, html } from './html';
import { passPress } from './press';

const row = (id: number, answer: string, votes = 0) =>
  h(html`
    <div style="height:50px" data-id="${id}">
      <button data-act="vote" data-i="0">${answer}: ${votes}</button>
      <button data-act="key" data-at="0,0">${answer}</button>
    </div>`);

/**
 * Called twice, it passes the press along a chain: the first new row becomes `anew`, and the
 * second call recognises it there, as it isn't in the pressed path.
 */
function renew(old: HTMLElement, answer: string, votes = 0): HTMLElement {
  const fresh = row(Number(old.dataset.id), answer, votes);
  old.replaceWith(fresh);
  passPress(old, fresh);
  return fresh;
}

afterEach(() => document.body.replaceChildren());

test.for<[what: string, pressed: string, meanwhile: (row: HTMLElement) => void, clicked: string[]]>([
  ['moves on', 'vote', (old) => old.before(row(7, 'Нет')), ['vote 1']],
  ['moves out of its place for good', 'key', (old) => old.parentElement!.append(old), ['key 1']],
  ['is built anew, with another count', 'vote', (old) => renew(old, 'Да', 5), ['vote 1']],
  ['is built anew twice', 'key', (old) => renew(renew(old, 'Да'), 'Да'), ['key 1']],
  ['says something else by now', 'key', (old) => renew(old, 'Удалить'), []],
  ['is gone', 'vote', (old) => old.remove(), []],
  ['stays', 'vote', () => {}, ['vote 1']],
])('a click goes to what was pressed, when it %s', async ([, pressed, meanwhile, clicked]) => {
  const list = h(html`<div data-moves></div>`);
  list.append(row(1, 'Да'), row(2, 'Да'), row(3, 'Да'));
  document.body.append(list);
  const heard: string[] = [];
  const note = (element: HTMLElement) => heard.push(`${element.dataset.act} ${element.closest<HTMLElement>('[data-id]')!.dataset.id}`);
  onActs(list, { vote: note, key: note });

  const button = $(`[data-act="${pressed}"]`, list)!;
  // Pointerdown comes before mousedown, so the press is already recorded when the row changes.
  list.addEventListener('mousedown', () => meanwhile($('[data-id="1"]', list)!), { once: true });
  // A scripted `button.click()` wouldn't do, since only trusted events count as taps.
  await userEvent.click(button, { force: true });
  expect(heard).toEqual(clicked);
});
