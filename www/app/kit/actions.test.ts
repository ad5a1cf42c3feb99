import '/www/styles/index.css';
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ApiError } from '#core/api';
import { busy, onActs } from './actions';
import { $, $$, h, html } from './html';
import { toasted } from './testing';

afterEach(() => $('.list')?.remove());

test('a second tap on a button that is at work does nothing, and doesn’t open the row beneath it', async () => {
  const list = h(html`
    <div class="list"><div class="item" data-act="open"><span class="grow">Лена</span><button class="btn small" data-act="add">Добавить</button></div></div>`);
  document.body.append(list);
  const done: string[] = [];
  let end = () => {};
  const work = () =>
    new Promise<void>((resolve) => {
      done.push('add');
      end = resolve;
    });
  onActs(list, { open: () => done.push('open'), add: (button) => void busy(button, work) });
  const button = $('.btn', list)!;
  for (let taps = 0; taps < 3; taps++) await userEvent.click(button, { force: true });
  expect(done).toEqual(['add']);
  end();
  await expect.poll(() => button.matches('.busy')).toBe(false);
  await userEvent.click($('.grow', list)!);
  await userEvent.click(button);
  expect(done).toEqual(['add', 'open', 'add']);
});

test('what a tap has set off and the service refuses is told, whoever wrote the screen', async () => {
  const list = h(html`<div class="list"><button data-act="open">Набор</button></div>`);
  document.body.append(list);
  onActs(list, {
    async open() {
      await null;
      throw new ApiError('Этот набор уже удалили', 404);
    },
  });
  $('button', list)!.click();
  await toasted('Этот набор уже удалили');
});

test('a double tap takes one thing away, and not the one that comes to its place; quick taps on neighbours both count', async () => {
  const row = (name: string) =>
    html`<div class="item"><span class="grow">${name}</span><button class="btn small" data-act="drop">Убрать</button></div>`;
  const list = h(html`<div class="list">${['Лена', 'Глеб', 'Соня', 'Илья', 'Марина'].map(row)}</div>`);
  document.body.append(list);
  const names = () => [...list.querySelectorAll('.grow')].map(({ textContent }) => textContent);
  onActs(list, { drop: (button) => void busy(button, async () => button.closest('.item')!.remove()) });
  const drop = (at: number) => $$('.btn', list)[at];
  await userEvent.dblClick(drop(0), { force: true });
  await expect.poll(names).toEqual(['Глеб', 'Соня', 'Илья', 'Марина']);
  await userEvent.click(drop(1), { force: true });
  await userEvent.click(drop(2), { force: true });
  await expect.poll(names).toEqual(['Глеб', 'Илья']);
});
