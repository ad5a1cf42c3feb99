/*
 * Draws line and bar charts as SVG markup and shows the values of a single day on the line charts.
 * lineChart gets its range from scaleOf and its day labels from namedDays, and leaves an empty
 * stat-cross group in the SVG. Once that markup is in the page, bindHover finds each chart by its
 * card's data-chart key and fills that group and the card's stat-told element. Drawing and
 * pointing share xOf and the size constants, in units of the viewBox, so a change to these moves
 * both together.
 */
import { dayMonth, fnum } from '#common/format';
import { $, $$, fill, type Html, html, none } from '#kit/html';

export interface ChartSeries {
  name: string;
  /** One value for each day. */
  data: readonly number[];
  color: string;
  /** Fills the area below the line. */
  area?: boolean;
  /** For totals, as the number of members: the scale begins near the lowest value, and no sum is shown. */
  fromMin?: boolean;
  /** Formats the values. */
  fmt?(value: number): string;
}

type Format = (value: number) => string;

const WIDTH = 340;
const LEFT = 34;
const PLOT = 298;
const TOP = 10;
const BOTTOM = 22;

/**
 * A date alone would be read as midnight UTC, which is still the day before in zones west of it.
 * With a time added it is local midnight.
 */
export const dLabel = (day: string): string => dayMonth(new Date(`${day}T00:00`).getTime());

/**
 * Spreads the days from 34 to 332. A single day goes to the middle, 183, as days - 1 would divide
 * by zero.
 */
const xOf = (at: number, days: number): number => LEFT + (days > 1 ? (at * PLOT) / (days - 1) : PLOT / 2);

/** The ends of the scale, chosen so that the three grid lines have whole values. */
export function scaleOf(series: readonly ChartSeries[]): [min: number, max: number] {
  const values = series.flatMap(({ data }) => data);
  const lowest = Math.min(...values);
  let min = Math.min(0, lowest);
  let max = Math.max(2, ...values);
  // One fromMin series switches the scale for the whole chart. A flat 100 becomes 100 to 101, then
  // 99 to 102 with the padding, and 99 to 103 once the span is even.
  if (series.some(({ fromMin }) => fromMin)) {
    min = lowest;
    max = Math.max(min + 1, max);
    const pad = (max - min) * 0.15;
    min = Math.max(0, Math.floor(min - pad));
    max = Math.ceil(max + pad);
  }
  if ((max - min) % 2) max++;
  return [min, max];
}

/** The indexes of the days with a label: about five, including the last one. */
export function namedDays(days: number): number[] {
  const step = Math.ceil(days / 5);
  const last = days - 1;
  // Drops a regular label that would crowd the last one. Of 31 days the step is 7, and 28 goes
  // because 30 is only 2 days away, less than half a step; 0, 7, 14, 21 and 30 stay.
  return Array.from({ length: days }, (_, at) => at).filter((at) => at === last || (at % step === 0 && last - at >= step / 2));
}

const swatch = ({ name, color }: ChartSeries, value: Html = none): Html => html`<span style="--c:${color}"><i></i>${name}${value}</span>`;

/** A line chart over days. Several lines get a legend. */
export function lineChart(days: readonly string[], series: readonly ChartSeries[], { height = 170, fmt = fnum as Format } = {}): Html {
  const [min, max] = scaleOf(series);
  const floor = height - BOTTOM;
  // Turns the value over, as y grows downwards in SVG: at a height of 170, max lies at 10 and min
  // at 148.
  const y = (value: number) => TOP + (height - TOP - BOTTOM) * (1 - (value - min) / (max - min || 1));
  const grid = [min, (min + max) / 2, max].map(
    (value) =>
      html`<path class="grid" d="M${LEFT} ${y(value)}H${LEFT + PLOT}"/><text x="${LEFT - 5}" y="${y(value) + 3.5}" text-anchor="end">${fmt(Math.round(value))}</text>`,
  );
  const names = namedDays(days.length).map((at) => {
    // A centred label would be cut off at the edge.
    const anchor = at && at === days.length - 1 ? 'end' : 'middle';
    return html`<text x="${anchor === 'end' ? WIDTH : xOf(at, days.length)}" y="${height - 6}" text-anchor="${anchor}">${dLabel(days[at])}</text>`;
  });
  const lines = series.map(({ data, color, area }) => {
    const points = data.map((value, at) => `${xOf(at, data.length).toFixed(1)} ${y(value).toFixed(1)}`);
    // A path that only moves to a point draws nothing. The h0 adds a segment of no length, which a
    // round line cap can show as a dot.
    const line = `M${points.join('L')}${points.length > 1 ? '' : 'h0'}`;
    const ends = [0, data.length - 1].map((at) => xOf(at, data.length).toFixed(1));
    return html`
      <g style="--c:${color}">
        ${area && html`<path class="area" d="M${points.join('L')}L${ends[1]} ${floor}L${ends[0]} ${floor}Z"/>`}<path class="line" d="${line}"/>
      </g>`;
  });
  const spoken = series.map(({ name, data, fromMin }) =>
    fromMin ? `${name}: ${fmt(data.at(-1) ?? 0)}` : `${name}: всего ${fmt(data.reduce((sum, value) => sum + value, 0))}`,
  );
  return html`
    <svg viewBox="0 0 ${WIDTH} ${height}" role="img" aria-label="${spoken.join('; ')}">${grid}${names}${lines}<g class="stat-cross"></g></svg>
    ${series.length > 1 && html`<div class="stat-names">${series.map((one) => swatch(one))}</div>`}`;
}

/** A bar chart. The highest bar is highlighted. */
export function barChart(
  labels: readonly string[],
  values: readonly number[],
  { color = 'var(--accent)', height = 140, fmt = fnum as Format, highlight = true } = {},
): Html {
  const max = Math.max(1, ...values);
  // Of equal values the first is the best one. If all are zero that is bar 0, so top also asks for
  // a value above zero.
  const best = values.indexOf(Math.max(...values));
  const slot = (WIDTH - 12) / values.length;
  const bars = values.map((value, at) => {
    const size = ((height - 34) * value) / max;
    const drawn = value ? Math.max(2, size) : 0;
    const top = highlight && at === best && value > 0;
    return html`
      <rect class="bar ${top && 'top'}" x="${(6 + at * slot + 0.15 * slot).toFixed(1)}" y="${(height - 20 - drawn).toFixed(1)}" width="${(0.7 * slot).toFixed(1)}" height="${drawn.toFixed(1)}" rx="3"><title>${labels[at]}: ${fmt(value)}</title></rect>
      ${(labels.length <= 12 || at % 3 === 0) && html`<text x="${(6 + (at + 0.5) * slot).toFixed(1)}" y="${height - 5}" text-anchor="middle">${labels[at]}</text>`}`;
  });
  const spoken = labels.map((label, at) => `${label}: ${values[at]}`).join(', ');
  return html`<svg viewBox="0 0 ${WIDTH} ${height}" role="img" aria-label="${spoken}" style="--c:${color}">${bars}</svg>`;
}

/** Shows the values of the day under the pointer, or of the one chosen with the arrow keys, for all line charts of the page. */
export function bindHover(
  page: HTMLElement,
  days: readonly string[],
  charts: Readonly<Record<string, readonly ChartSeries[]>>,
  format: Format,
): void {
  for (const card of $$('[data-chart]', page)) {
    const series = charts[card.dataset.chart!];
    const chart = card.querySelector('svg');
    const [told, cross] = [$('.stat-told', card), card.querySelector('.stat-cross')];
    if (!series || !chart || !told || !cross) continue;
    let shown = -1;
    const last = days.length - 1;
    const show = (day: number) => {
      // With no days, last is -1 and so is at, which equals the initial shown, and nothing is
      // drawn.
      const at = Math.min(last, Math.max(0, day));
      if (at === shown) return;
      shown = at;
      const value = ({ data, fmt = format }: ChartSeries) => html`: <b>${fmt(data[at])}</b>`;
      fill(told, html`<b>${dLabel(days[at])}</b>${series.map((one) => swatch(one, value(one)))}`);
      const place = xOf(at, days.length);
      fill(cross, html`<path class="at" d="M${place} ${TOP}V${chart.viewBox.baseVal.height - BOTTOM}"/>`);
    };
    const point = ({ clientX }: PointerEvent) => {
      const { left, width } = chart.getBoundingClientRect();
      // Scales pixels to viewBox units, then counts the steps between days. Math.max keeps a
      // single day from dividing by zero, and show pulls positions outside the plot to the nearest
      // end.
      show(Math.round((((clientX - left) / width) * WIDTH - LEFT) / (PLOT / Math.max(1, last))));
    };
    const hide = () => {
      // Without this, show would skip the same day when the pointer comes back to it.
      shown = -1;
      fill(told, none);
      fill(cross, none);
    };
    chart.addEventListener('pointermove', point);
    chart.addEventListener('pointerdown', point);
    chart.tabIndex = 0;
    chart.addEventListener('keydown', (event) => {
      // Before a day is shown, the right arrow gives 0 and the left one -2, which show raises to
      // 0.
      const steps: Record<string, number> = { ArrowLeft: shown - 1, ArrowRight: shown + 1, Home: 0, End: last };
      if (!(event.key in steps)) return;
      event.preventDefault();
      show(steps[event.key]);
    });
    // After a press the pointer has already chosen a day, so only focus that the browser marks as
    // visible, as from the keyboard, goes to the last one.
    chart.addEventListener('focus', () => chart.matches(':focus-visible') && show(last));
    chart.addEventListener('blur', hide);
    for (const end of ['pointerleave', 'pointercancel'] as const) chart.addEventListener(end, hide);
  }
}
