/*
 * Turns the daily numbers of the admin statistics into cards, each with a total or a peak, today's
 * number and a bar chart. `chartCards` goes through the table `CHARTS`, picks the series by its
 * key and reduces it with the function named in the row. The same series then goes to `chartSvg`.
 * The last value of a series counts as today, so series and labels have to run from the oldest day
 * to the newest.
 */
import { fmt } from '#common/money';
import type { AdminCharts } from '#common/records/admin';
import { type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';

const WIDTH = 300;
const HEIGHT = 96;
const GAP = 2;
const HIGHEST = 90;

/** A bar chart over days. Today's bar is highlighted, and days with 0 have a tiny one. */
export function chartSvg(series: readonly number[], colour: string, labels: readonly string[]): Html {
  // The 1 keeps the division below valid when a series is empty or has only zeros.
  const max = Math.max(1, ...series);
  // The gaps lie only between bars. With 30 days this is (300 - 2 * 29) / 30, about 8.07, so the
  // second bar starts at 10.1.
  const width = (WIDTH - GAP * (series.length - 1)) / Math.max(1, series.length);
  const bar = (value: number, at: number): Html => {
    // With a maximum of 10, a value of 5 is 45 high and starts at y = 51. Small values are raised
    // to 3, which keeps them taller than the 2 of an empty day.
    const height = value ? Math.max(3, (value / max) * HIGHEST) : 2;
    const opacity = at === series.length - 1 ? 1 : value ? 0.55 : 0.18;
    return html`<rect x="${(at * (width + GAP)).toFixed(1)}" y="${(HEIGHT - height).toFixed(1)}" width="${width.toFixed(1)}" height="${height.toFixed(
      1,
    )}" rx="${Math.min(3, width / 2).toFixed(1)}" opacity="${opacity}"><title>${labels[at] ?? ''}: ${fmt(value)}</title></rect>`;
  };
  return html`
    <svg viewBox="0 0 ${WIDTH} ${HEIGHT}" preserveAspectRatio="none" fill="${colour}" role="img" aria-label="По дням">${series.map(bar)}</svg>
    <div class="day-axis"><span>${labels[0] ?? ''}</span><span>сегодня</span></div>`;
}

type Series = Exclude<keyof AdminCharts, 'labels'>;

const sum = (series: readonly number[]): number => series.reduce((all, one) => all + one, 0);
/**
 * `Math.max` of nothing is -Infinity, so the 0 covers an empty series.
 */
const most = (series: readonly number[]): number => Math.max(0, ...series);

const CHARTS: [series: Series, title: string, icon: IconName, value: (series: readonly number[]) => number, note: string][] = [
  ['users', 'Новые пользователи', 'users', sum, 'за 30 дней'],
  ['active', 'Активные за день', 'bolt', most, 'максимум'],
  ['messages', 'Сообщения', 'chat', sum, 'за 30 дней'],
  ['earned', 'Начислено в чате, ₽', 'coins', sum, 'за 30 дней'],
  ['withdrawals', 'Выплаты, ₽', 'download', sum, 'за 30 дней'],
  ['premium', 'Продажи Premium, ₽', 'crown', sum, 'за 30 дней'],
];

/** A card for each series in the answer. */
export function chartCards(charts: AdminCharts): Html {
  const { labels } = charts;
  const card = ([key, title, sign, value, note]: (typeof CHARTS)[0]): Html | false => {
    const series = charts[key];
    // A series that is absent from the answer gives no card, and the others are still drawn.
    if (!Array.isArray(series)) return false;
    return html`
      <section class="card adm-chart">
        <h3>${icon(sign, 20)}${title}</h3>
        <b>${fmt(value(series))}</b><small>${note} · сегодня ${fmt(series.at(-1))}</small>
        ${chartSvg(series, 'currentColor', labels)}
      </section>`;
  };
  return html`<div class="adm-charts" aria-label="Динамика">${CHARTS.map(card)}</div>`;
}
