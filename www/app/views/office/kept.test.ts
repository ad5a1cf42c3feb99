/*
 * Checks that unsaved work survives the end of its page, for a letter, a table, a text and marks
 * on a scan. Each entry of KINDS brings its way of working and a function that reads what is
 * shown, and one shared test takes them through closing, storing, reopening and giving up.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { state } from '#core/state';
import { $, $$, h, html } from '#kit/html';
import { stack } from '#kit/pages';
import { imagesToPdf } from '#office/pdf';
import { keptKeys } from './kept';
import { newDocument, openOffice, reopenDocuments } from './screens';
import type { Place } from './types';

afterEach(() => {
  // Goes through a copy, since closing takes entries out of the stack.
  for (const entry of [...stack].reverse()) entry.close(true);
  document.body.replaceChildren();
});

const place: Place = { chat: 7 };
/**
 * The drawn pixels as text, so that marks can be compared like the other kinds; empty while there
 * is no canvas.
 */
const canvasOf = (): string => $<HTMLCanvasElement>('.pdf-marks')?.toDataURL() ?? '';

async function drawOnPage(): Promise<void> {
  const canvas = new OffscreenCanvas(6, 8);
  canvas.getContext('2d')!.fillRect(0, 0, 6, 8);
  const jpeg = await canvas.convertToBlob({ type: 'image/jpeg' });
  await openOffice({ name: 'Скан.pdf', blob: imagesToPdf([{ jpeg, w: 6, h: 8, wPt: 300, hPt: 400 }]), place });
  await userEvent.click($('.office-tools [title="Рамка"]')!);
  await expect.poll(() => $('.pdf-page canvas')).toBeTruthy();
  const page = $('.pdf-page')!;
  await userEvent.dragAndDrop(page, page, { sourcePosition: { x: 20, y: 20 }, targetPosition: { x: 90, y: 90 } });
}

/** `left`: the text after reopening, if it differs from the one before. */
const KINDS: [string, () => Promise<unknown>, () => string | null | undefined, left?: string][] = [
  [
    'a letter',
    async () => {
      await newDocument('doc', undefined, place);
      await userEvent.click($('.paper p')!);
      await userEvent.keyboard('Дорогая Соня');
    },
    () => $('.paper')?.textContent,
  ],
  [
    'a table, with what is still being written into a cell',
    async () => {
      await newDocument('sheet', undefined, place);
      // No Enter follows 30, so it is still in the cell's editor when the page closes.
      await userEvent.keyboard('12{Enter}30');
    },
    () =>
      $$('.of-tbl tr td:nth-of-type(1)')
        .map((cell) => cell.textContent)
        .slice(0, 2)
        .join(),
    '12,30',
  ],
  [
    'a text',
    async () => {
      await openOffice({ name: 'Заметки.txt', blob: new Blob(['раз']), place });
      await userEvent.fill($('.office textarea')!, 'раз, два');
    },
    () => $<HTMLTextAreaElement>('.office textarea')?.value,
  ],
  ['marks on a scan', drawOnPage, canvasOf],
];

test.each(KINDS)('%s is there again after the page has ended, until it is given up', async (_, work, shown, left) => {
  state.me = { id: 1 } as typeof state.me;
  document.body.append(h(html`<div id="app"></div>`));
  await work();
  await expect.poll(shown).toBeTruthy();
  const before = left ?? shown();
  // Keeps the ending and fires no input event, so the name has to be read from the field itself.
  $<HTMLInputElement>('.office-name input')!.value = `Моё.${$<HTMLInputElement>('.office-name input')!.value.split('.').pop()}`;
  stack[0].close(true);
  await expect.poll(keptKeys).toHaveLength(1);
  // The document belongs to chat 7, so nothing may open for chat 8.
  await reopenDocuments({ chat: 8 }, undefined);
  expect(stack).toHaveLength(0);
  // One try may come too early: the key is listed once the file is stored, but readKept gives null
  // until the changes are there too. The length check keeps a second copy from opening.
  await expect
    .poll(async () => {
      if (!stack.length) await reopenDocuments(place, undefined);
      return stack.length;
    })
    .toBe(1);
  await expect.poll(shown).toBe(before);
  expect([$('.office.changed'), $<HTMLInputElement>('.office-name input')!.value]).toEqual([
    expect.anything(),
    expect.stringMatching(/^Моё/),
  ]);
  $('[data-back]')!.click();
  await expect.poll(() => $('.modal')).toBeTruthy();
  $$('.modal .btn')
    .find((button) => button.textContent === 'Закрыть')!
    .click();
  // Giving up the changes has to remove the stored document too, not just close the page.
  await expect.poll(() => [stack.length, keptKeys().length]).toEqual([0, 0]);
});
