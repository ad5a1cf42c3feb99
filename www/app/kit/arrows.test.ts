import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { oneStop } from './arrows';
import { $, $$, html } from './html';
import { redraw } from './redraw';
import { freshApp } from './testing';

const rows = (...names: string[]) => html`${names.map((name) => html`<button data-id="${name}">${name}</button>`)}`;
const go = async (...keys: string[]) => {
  for (const key of keys) await userEvent.keyboard(key);
  return document.activeElement!.textContent;
};
const BACK = '{Shift>}{Tab}{/Shift}';

beforeEach(() => {
  freshApp('<button>Поиск</button><div class="list"></div><button>Дальше</button>');
  const list = $('.list')!;
  redraw(list, rows('Аня', 'Глеб', 'Лена', 'Соня'));
  oneStop(list, { rows: () => $$('button', list) });
  $('button')!.focus();
});

test('a list is one stop for Tab, and from either side one comes back to where one was', async () => {
  expect(await go('{Tab}')).toBe('Аня');
  expect(await go('{ArrowDown}', '{Tab}')).toBe('Дальше');
  expect(await go(BACK)).toBe('Глеб');
  expect(await go(BACK)).toBe('Поиск');
  expect(await go('{Tab}')).toBe('Глеб');
});

test('a row that was built anew since is still the one', async () => {
  await go('{Tab}', '{ArrowDown}', '{ArrowDown}', '{Tab}');
  $('.list')!.replaceChildren();
  redraw($('.list')!, rows('Вера', 'Глеб', 'Лена', 'Соня'));
  expect(await go(BACK)).toBe('Лена');
});
