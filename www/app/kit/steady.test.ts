/*
 * Checks by real browser layout that rows keep their place on the screen while keepStill changes
 * what is above them, and that the tab scrolls by just the height that came or went.
 */
import '/www/styles/index.css';
import { expect, test } from 'vitest';
import { saveSettings } from '#core/settings';
import { $, $$, h, html } from './html';
import { keepStill } from './steady';
import { freshApp } from './testing';

const ROW = 60;

test.each([
  ['a long list', 40, 100],
  ['a short list', 3, 100],
  ['large letters', 3, 150],
])('what comes in above moves no row, and what goes brings the page back: %s', (_, count, uiScale) => {
  saveSettings({ uiScale });
  document.body.style.zoom = String(uiScale / 100);
  freshApp(
    `<div class="tab active"><h1>Чаты</h1><div class="strip"></div><div class="list">${`<p style="height:${ROW}px"></p>`.repeat(count)}</div></div>`,
  );
  const strip = $('.strip')!;
  const rows = $$('.list > p');
  const place = () => rows[1].getBoundingClientRect().top;
  const before = place();
  keepStill([$('.list')], () => strip.append(h(html`<div style="height:90px"></div>`)));
  expect(place()).toBeCloseTo(before, 0);
  expect($('.tab')!.scrollTop).toBe(90);
  keepStill([$('.list')], () => strip.replaceChildren());
  expect(place()).toBeCloseTo(before, 0);
  expect($('.tab')!.scrollTop).toBe(0);
  // freshApp resets neither the settings nor the zoom of the body, so without this the next test
  // would measure enlarged rows.
  saveSettings({ uiScale: 100 });
  document.body.style.zoom = '';
});

test('where one row moves up among the others, most of them stay', () => {
  freshApp(
    `<div class="tab active"><div class="online"></div><div class="list">${`<p style="height:${ROW}px"></p>`.repeat(6)}</div></div>`,
  );
  const rows = $$('.list > p');
  const places = () => rows.map((row) => Math.round(row.getBoundingClientRect().top));
  const before = places();
  // Leaving margins aside, the heading and the moved row add 110px above the list, which loses
  // 60px itself. Rows 2 to 5 thus shift by 50 and row 0 by 110, so keepStill follows the four that
  // agree.
  keepStill(rows, () => $('.online')!.append(h(html`<h2 style="height:50px">В сети</h2>`), rows[1]));
  expect(places().slice(2)).toEqual(before.slice(2));
});
