/*
 * Opens the storage page on a real cache and checks what it lists and clears. The first test
 * writes messages under chat and topic keys, then clears one chat and after that everything. The
 * second puts a fake native side on `window` and checks that its numbers are shown and its
 * clearing function is called.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Chat } from '#common/types';
import { cclear, cset } from '#core/device/cache';
import { until } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closeAllPages } from '#kit/pages';
import { openStorage } from './page';

const texts = (count: number) => Array.from({ length: count }, (_, id) => ({ id, text: 'Привет, как дела?' }));
const rows = () => $$('.page .item').map(({ textContent }) => textContent!.replace(/\s+/g, ' ').trim());
/**
 * Clicks a control and then confirms in the dialog. The dialog may not be there yet: the missing
 * button then throws inside `until`, which tries again.
 */
const press = async (selector: string) => {
  $(selector)!.click();
  await until(() => $('.modal:not([inert]) .btn:is(.primary, .danger)')!.click());
};

beforeEach(async () => {
  document.body.innerHTML = '<div id="app"></div>';
  await cclear();
  const chats: Chat[] = [
    { id: 7, type: 'group', title: 'Дача' },
    { id: 8, type: 'group', title: 'Подарок Ане', avatar: '/uploads/gift.jpg', hidden: true },
  ];
  state.chats = new Map(chats.map((chat) => [chat.id, chat]));
});
afterEach(() => {
  closeAllPages();
  // Whether this object exists decides which categories can be cleared, so it must not stay for
  // the next test.
  delete window.QuorvexNative;
});

test('each chat is one row with its topics; a hidden one has neither name nor picture, and can be cleared', async () => {
  await cset('m_7', texts(2));
  // A topic of chat 7: its 3 messages join the 2 above, which makes the 5 in the row.
  await cset('m_7_t3', texts(3));
  await cset('m_8', texts(20));
  // Chat 9 isn't in `state.chats`, so it appears as a deleted chat.
  await cset('m_9', texts(1));
  openStorage();
  const cached = () =>
    $$('[data-act="chat"]').map((row) => [$('.name', row)!.textContent, Number.parseInt($('small', row)!.textContent!, 10)]);
  const expected = [
    ['Скрытый чат', 20],
    ['Дача', 5],
    ['Удалённый чат', 1],
  ];
  await until(() => expect(cached()).toEqual(expected));
  expect($('.page')!.innerHTML).not.toMatch(/Подарок|gift\.jpg/);
  // Browsers manage their own cache, so it can't be cleared here.
  expect($$('[data-act="category"]').map(({ ariaLabel }) => ariaLabel)).toEqual(['Очистить: Сообщения']);

  $('[data-act="chat"][data-id="8"]')!.click();
  await until(() => expect($('.modal')!.textContent).toContain('Скрытый чат'));
  $('.modal .btn.primary')!.click();
  await until(() => expect(cached()).toEqual(expected.slice(1)));
  await press('[data-act="all"]');
  // Only the four categories are left as rows. The button shows 0 because its amount excludes
  // `other`.
  await until(() => expect([rows().length, $('[data-act="all"]')!.textContent]).toEqual([4, 'Очистить весь кэш · 0 Б']));
});

test('the caches of the native side count and can be cleared; a report that can’t be read counts as none', async () => {
  const clearCache = vi.fn();
  window.QuorvexNative = { cacheInfo: () => '{"web":3145728,"emoji":1048576}', clearCache };
  openStorage();
  // 3145728 of 4194304 bytes is 75%; the pattern leaves room for the text storage that is counted
  // under `other`.
  await until(() => expect(rows()[0]).toMatch(/^Фото, видео и файлы\s?7\d% · 3\.0 МБ/));
  await press('[data-id="emoji"]');
  await until(() => expect(clearCache.mock.calls).toEqual([['emoji']]));
  closeAllPages();
  // This isn't JSON, so parsing throws and the native side counts as absent.
  window.QuorvexNative = { cacheInfo: () => 'none', clearCache };
  openStorage();
  await until(() => expect($$('.page').at(-1)!.textContent).toMatch(/Фото, видео и файлы\s*0% · 0 Б/));
});
