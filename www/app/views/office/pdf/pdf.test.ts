/*
 * Opens a long PDF through `openOffice` in a real browser and reads from the canvases which pages
 * are drawn and how large. The expected widths are 600 points × zoom, which assumes one device
 * pixel per CSS pixel.
 */
import '/www/styles/index.css';
import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { $, $$, h, html } from '#kit/html';
import { closeAllPages } from '#kit/pages';
import { imagesToPdf } from '#office/pdf';
import { openOffice } from '../page';

afterEach(() => {
  closeAllPages();
  document.body.replaceChildren();
});

/** A document with grey pages. */
async function greyPages(count: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(6, 8);
  const pen = canvas.getContext('2d')!;
  pen.fillStyle = '#808080';
  pen.fillRect(0, 0, 6, 8);
  const jpeg = await canvas.convertToBlob({ type: 'image/jpeg' });
  // All pages share one tiny picture, stretched to 600 × 800 points, so even 200 pages are made
  // quickly.
  return imagesToPdf(Array.from({ length: count }, () => ({ jpeg, w: 6, h: 8, wPt: 600, hPt: 800 })));
}

/** The drawn pages with the widths of their canvases. */
const drawn = () => $$<HTMLCanvasElement>('.pdf-page > canvas').map((canvas) => `${canvas.ariaLabel}: ${canvas.width}`);

test('of a long document only the pages near the eye are drawn, at the size that was chosen last', async () => {
  document.body.append(h(html`<div id="app"></div>`));
  await openOffice({ name: 'Смета.pdf', blob: await greyPages(200) });
  // As wide as the phone, without the margin.
  await expect.poll(drawn).toEqual(['Страница 1: 372', 'Страница 2: 372', 'Страница 3: 372']);

  const body = $('.office-body')!;
  body.scrollTop = body.scrollHeight;
  // The whole list is compared, so this also proves that the first pages have been freed.
  await expect.poll(drawn).toEqual(['Страница 198: 372', 'Страница 199: 372', 'Страница 200: 372']);

  const press = (name: string, times: number) => {
    const button = page.getByRole('button', { name }).element() as HTMLElement;
    // The clicks follow each other without a pause, so while one drawing is under way most of the
    // sizes in between are skipped.
    for (let i = 0; i < times; i++) button.click();
  };
  // From 62% the steps lead to 80%, 100% and so on; the twelfth reaches 300% and the thirteenth is
  // held there.
  press('Увеличить', 13);
  await expect.element(page.getByText('300%')).toBeVisible();
  press('Уменьшить', 1);
  await expect.poll(drawn).toContain('Страница 200: 1680');
  // From 280% eleven steps lead to 60%; the twelfth would give 40% but stops at 50%.
  press('Уменьшить', 12);
  await expect.element(page.getByText('50%')).toBeVisible();
  await expect.poll(drawn).toContain('Страница 200: 300');
});
