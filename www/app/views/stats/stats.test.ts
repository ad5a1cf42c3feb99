/*
 * Checks the scale, labels, spoken texts and pointer handling of the charts, and then the whole
 * statistics page against a simulated service. The chart tests call the functions directly and
 * attach markup to the document only where positions on the screen matter. The page tests call
 * openStats, take each expected request with service.next and answer it by hand, so the test
 * decides in which order answers arrive. Those answers come from stats, which fills in mostly
 * zeros.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ChatStats } from '#common/records/stats';
import { service } from '#core/standin';
import { $, $$, h, html } from '#kit/html';
import { closeAllPages } from '#kit/pages';
import { freshApp, press, shown } from '#kit/testing';
import { barChart, bindHover, type ChartSeries, dLabel, lineChart, namedDays, scaleOf } from './charts';
import { openStats } from './page';

const line = (data: number[], more: Partial<ChartSeries> = {}): ChartSeries => ({ name: 'Люди', data, color: '#4f8bff', ...more });

// For 100 and 140 the padding is 15% of 40, which gives 94 to 146. When nobody was there, 0 to 2
// is padded to 0 to 3, and the odd span adds one more.
test.each<[what: string, series: ChartSeries[], scale: [number, number]]>([
  ['nothing happened', [line([0, 0])], [0, 2]],
  ['nobody was there', [line([0, 0], { fromMin: true })], [0, 4]],
  ['few among many', [line([100, 140], { fromMin: true })], [94, 146]],
  ['an odd span', [line([0, 5])], [0, 6]],
])('the grid has whole values: %s', (_, series, scale) => {
  expect(scaleOf(series)).toEqual(scale);
});

// For 30 days the step is 6, and 24 stays beside 29, because 5 days are at least half a step.
test.each<[days: number, named: number[]]>([
  [1, [0]],
  [7, [0, 2, 4, 6]],
  [30, [0, 6, 12, 18, 24, 29]],
  [90, [0, 18, 36, 54, 72, 89]],
])('of %i days, some are named, and always the last', (days, named) => {
  expect(namedDays(days)).toEqual(named);
});

test('charts say in words what they draw; how many there are is no sum', () => {
  const days = ['2027-05-04', '2027-05-05'];
  expect(days.map(dLabel)).toEqual(['4 мая', '5 мая']);
  const label = (chart: object) =>
    h(html`<div>${chart as never}</div>`)
      .querySelector('svg')!
      .getAttribute('aria-label');
  // The first series is a total and tells its last value, 2000; the second is summed, 3 + 4.
  expect(label(lineChart(days, [line([1500, 2000], { fromMin: true }), line([3, 4], { name: 'Пришли' })]))).toBe(
    'Люди: 2K; Пришли: всего 7',
  );
  const bars = h(html`<div>${barChart(['Пн', 'Вт', 'Ср'], [0, 0.1, 1000])}</div>`);
  expect(bars.querySelector('svg')!.getAttribute('aria-label')).toBe('Пн: 0, Вт: 0.1, Ср: 1000');
  // Of the height of 140, 106 is left for the highest bar. At that scale 0.1 would be about 0.01
  // high and is raised to 2.
  expect($$('rect', bars).map((bar) => [bar.getAttribute('height'), bar.classList.contains('top')])).toEqual([
    ['0.0', false],
    ['2.0', false],
    ['106.0', true],
  ]);
});

test('the day under the pointer tells its values, the last one at the edge', () => {
  const series = [line([5, 7, 9]), line([1, 2, 3], { name: 'Деньги', fmt: (value) => `${value} ₽` })];
  const days = ['2027-01-01', '2027-01-02', '2027-01-03'];
  document.body.innerHTML = '';
  // At a width of 340px one pixel is one unit of the viewBox, so the positions below can be worked
  // out by hand.
  const page = h(html`<div style="width:340px"><div data-chart="one"><div class="stat-told"></div>${lineChart(days, series)}</div></div>`);
  document.body.append(page);
  bindHover(page, days, { one: series }, String);
  const chart = page.querySelector('svg')!;
  const told = () => $('.stat-told', page)!.textContent;
  const { left } = chart.getBoundingClientRect();
  // (180 - 34) / 149 is about 0.98, which rounds to day 1, the second of January.
  chart.dispatchEvent(new PointerEvent('pointermove', { clientX: left + 180 }));
  expect(told()).toBe('2 янвЛюди: 7Деньги: 2 ₽');
  chart.dispatchEvent(new PointerEvent('pointerdown', { clientX: left + 5000 }));
  expect(told()).toBe('3 янвЛюди: 9Деньги: 3 ₽');
  chart.dispatchEvent(new PointerEvent('pointerleave'));
  expect([told(), page.querySelector('.at')]).toEqual(['', null]);
});

/**
 * members goes into the first tile, so a test can tell by it which answer is on the page. more
 * replaces whole top-level fields, so a summary given there must be complete.
 */
const stats = (members: number, more: Partial<ChatStats> = {}): ChatStats => ({
  type: 'group',
  days: ['2027-01-01', '2027-01-02'],
  members: [members, members],
  joins: [1, 0],
  leaves: [0, 0],
  views: [0, 0],
  reach: [0, 0],
  messages: [0, 0],
  revenue: [0, 0],
  hours: Array(24).fill(0),
  weekdays: Array(7).fill(0),
  summary: {
    members,
    net: -2,
    joined: 1,
    left: 3,
    prev_joined: 0,
    avg_views: 0,
    err: 0,
    reach: 0,
    views: 0,
    messages: 0,
    revenue: 0,
  },
  revenue_by_source: { subscriptions: 0, paid_posts: 0, tips: 0 },
  top_members: [],
  ...more,
});

beforeEach(() => freshApp('<main class="tabs"></main>'));
afterEach(() => closeAllPages());

const first = () => $('.stat-tiles b')?.textContent;

test('the period that was chosen last is shown, whichever answer comes last; what fails says so', async () => {
  openStats({ id: 7, type: 'group', title: 'Маяк' });
  (await service.next('GET /api/chats/7/stats?days=30')).answer({ error: 'Только для администраторов' }, 403);
  await shown(() => $('.empty')?.textContent?.includes('Только для администраторов'));
  await press('Повторить');
  (await service.next('GET /api/chats/7/stats?days=30')).answer(stats(30));
  await vi.waitFor(() => expect(first()).toBe('30'));
  await press('90 дней');
  // Held back until the 7 days are on the page, to arrive as an outdated answer.
  const slow = await service.next('GET /api/chats/7/stats?days=90');
  await press('7 дней');
  (await service.next('GET /api/chats/7/stats?days=7')).answer(stats(7));
  await vi.waitFor(() => expect(first()).toBe('7'));
  slow.answer(stats(90));
  // The late answer should change nothing, so there is no event to wait for, only time.
  await new Promise((done) => setTimeout(done, 30));
  // The first stat-fall is the net change of -2 in the members tile; the 3 who left come after it.
  expect([first(), $('.stat-fall')?.textContent]).toEqual(['7', '−2']);
});

test('a channel shows its best posts and where its money came from', async () => {
  openStats({ id: 7, type: 'channel', title: 'Маяк' });
  const hours = Array(24).fill(0);
  // The last hour of the day makes busiest go round from 23:00 to 0:00.
  hours[23] = 5;
  const top = [{ id: 4, preview: '<b>Туман</b>', thumb: null, created_at: 1, views: 12, reactions: 0, comments: 2 }];
  const money = { revenue_by_source: { subscriptions: 10, paid_posts: 0, tips: 2.5 } };
  (await service.next('GET /api/chats/7/stats')).answer(stats(7, { type: 'channel', hours, top, ...money }));
  const page = await shown(() => $('.stat-list') && $('.stat-body'));
  expect(page.textContent).toContain('чаще всего — с 23:00 до 0:00 (МСК)');
  expect(page.textContent).toMatch(/подписки 10\s₽ · чаевые 2,5\s₽/);
  // The tags come back as text, so the preview was inserted escaped and not as markup.
  expect($('[data-act="post"] .name')!.textContent).toBe('<b>Туман</b>');
});
