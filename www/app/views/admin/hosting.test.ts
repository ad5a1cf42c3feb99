import '/www/styles/index.css';
import { beforeEach, expect, test } from 'vitest';
import type { HostedProject, HostingState } from '#common/records/admin';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closeAllPages } from '#kit/pages';
import { freshApp, press, shown, toasted } from '#kit/testing';
import { openAdmin } from './panel';
import { bytesText, uptimeText } from './tabs/hosting';

beforeEach(() => {
  // Pages left open by the previous test are closed first. The user must be set after `freshApp`,
  // because the panel opens only for staff.
  closeAllPages();
  freshApp();
  state.me = { id: 1, name: 'Илья', is_admin: true, staff_role: 'owner' };
});

/**
 * The defaults sit on the edges of the rounding: the memory is one byte short of a megabyte and
 * the disk is exactly one.
 */
const bot = (bot_id: number, more: Partial<HostedProject> = {}): HostedProject => ({
  bot_id,
  name: `Бот ${bot_id}`,
  username: `bot_${bot_id}`,
  entry: 'main.js',
  status: 'running',
  enabled: true,
  error: '',
  uptime: 3_570_000,
  mem: 1_048_575,
  disk: 1_048_576,
  updates: 5,
  http: 0,
  ...more,
});
/**
 * The second project has an unknown status and is switched off, which the list has to show as
 * stopped.
 */
const hosting = (more: Partial<HostingState> = {}): HostingState => ({
  enabled: true,
  running: 1,
  disk: 0,
  isolated_net: false,
  projects: [bot(1), bot(2, { status: 'odd', enabled: false })],
  settings: { max: 50, mem_mb: 64, quota_mb: 50, fetch_min: 60, cpu_pct: 0 },
  ...more,
});
/**
 * Runs of white space are collapsed, so the layout of the templates doesn't matter to the
 * comparisons.
 */
const words = (selector: string) => $$(selector).map(({ textContent }) => textContent?.replace(/\s+/g, ' ').trim());

test('sizes and times as they are read', () => {
  // One byte below a megabyte is still given in kilobytes and rounds up to 1024.
  expect([0, 1_048_575, 1_048_576].map(bytesText)).toEqual(['0 КБ', '1024 КБ', '1.0 МБ']);
  // Minutes are rounded before they are split into hours: 3 570 000 ms are 59.5 minutes, which
  // gives 60 and so '1 ч 0 м', not '0 ч 60 м'.
  expect([29_000, 30_000, 3_570_000, 7_500_000].map(uptimeText)).toEqual(['0 м', '1 м', '1 ч 0 м', '2 ч 5 м']);
});

test('a stop is asked about first; of two changes neither is undone, whichever answer comes first', async () => {
  openAdmin('host');
  (await service.next('GET /api/admin/bothost')).answer(hosting());
  await until(() => expect(words('.adm .list > .item .tag')).toEqual(['работает', 'остановлен']));
  // The answer has 0 for this limit, yet the field shows 35, and the save below sends that 35.
  expect($<HTMLInputElement>('[name="cpu_pct"]')!.value).toBe('35');
  await press('Выключены');
  expect(words('.adm .list .name')).toEqual(['Бот 2']);
  await press('С ошибкой');
  expect(words('.adm .list > .item')).toEqual(['Нет проектов']);
  await press('Все');

  await press('Хостинг включён');
  await press('Отмена');
  await until(() => expect($('.modal')).toBeNull());
  // After the question was declined, nothing has been sent and the switch still stands at on.
  expect([service.count('POST /api/admin/bothost'), $('.adm [role="switch"]')!.ariaChecked]).toEqual([0, 'true']);

  await press('Сохранить лимиты');
  // This request stays unanswered while the stop below is sent and completed.
  const limits = await service.next('POST /api/admin/bothost');
  expect(limits.body).toEqual({ max: 50, mem_mb: 64, quota_mb: 50, fetch_min: 60, cpu_pct: 35 });
  await press('Хостинг включён');
  await shown(() => $('.modal .danger')).then((button) => button.click());
  const off = await service.next('POST /api/admin/bothost');
  expect(off.body).toEqual({ enabled: false });
  off.answer(hosting({ enabled: false, projects: [] }));
  await toasted('Хостинг выключен');
  // Typed while the limits are still being saved, so the coming answer must not replace it.
  $<HTMLInputElement>('[name="max"]')!.value = '7';
  const settings = { ...hosting().settings, mem_mb: 99 };
  // This late answer still says that hosting is enabled, as it was when the limits were sent.
  limits.answer(hosting({ settings }));
  await toasted('Лимиты сохранены');
  const [max, memory] = $$<HTMLInputElement>('.adm-form input');
  // The typed 7 survives, the untouched memory field takes 99 from the answer, and the switch
  // stays off in spite of the older state in it.
  expect([max.value, memory.value, $('.adm [role="switch"]')!.ariaChecked]).toEqual(['7', '99', 'false']);
  (await service.next('GET /api/admin/bothost')).answer(hosting({ enabled: false, settings, projects: [bot(3, { status: 'stopped' })] }));
  await until(() => expect(words('.adm .list .name')).toEqual(['Бот 3']));

  await press('Хостинг включён');
  // Switching on is posted without a question. After the refusal the switch must still be off.
  (await service.next('POST /api/admin/bothost')).answer({ error: 'Нельзя' }, 400);
  await toasted('Нельзя');
  expect($('.adm [role="switch"]')!.ariaChecked).toBe('false');
});

test('only the journal that was asked for last opens', async () => {
  openAdmin('host');
  (await service.next('GET /api/admin/bothost')).answer(hosting());
  // Opens the sheet of a project and presses its first action. The selector skips sheets that are
  // inert, so the second call doesn't hit the sheet of the first.
  const ask = async (name: string) => {
    (await shown(() => $$('.adm .list > .item').find((row) => row.textContent?.includes(name)))).click();
    (await shown(() => $('.sheet:not([inert]) .action'))).click();
  };
  await ask('Бот 1');
  const first = await service.next('POST /api/admin/bothost/1/logs');
  await ask('Бот 2');
  const second = await service.next('POST /api/admin/bothost/2/logs');
  // The journal asked for first is answered after the second was requested, so it must not open.
  first.answer({ logs: [] });
  second.answer({ logs: [{ level: 'error', t: 1, text: '<b>Сломался</b>' }] });
  await shown(() => $('.adm-log'));
  expect(words('.sheet.full h2')).toEqual(['Журнал @bot_2']);
  // Markup in a log line has to appear as plain text.
  expect($('.adm-log .error')!.textContent).toContain('<b>Сломался</b>');
});
