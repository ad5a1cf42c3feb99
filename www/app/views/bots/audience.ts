/*
 * Shows the figures of a bot's users, as a small card inside the bot's page and as a page of their
 * own. Both get their data from `fetchStats` and draw their charts with `sparkBars`. The card only
 * draws its buttons and leaves their clicks to the page around it, while the statistics page
 * handles its own. Each request ends with the signal of the page that shows the result.
 */
import { dayMonth } from '#common/format';
import { fmt } from '#common/money';
import type { Bot, BotDay, BotStats } from '#common/records/bots';
import { busy, onActs } from '#kit/actions';
import { fill, type Html, h, html } from '#kit/html';
import { page } from '#kit/pages';
import { remote } from '#kit/remote';
import { fetchStats } from './answers';
import { openBroadcast } from './broadcast';
import { usersWord } from './users';
import './bots.css';

type Named = Pick<Bot, 'id' | 'username'>;

/**
 * The added time makes the browser read the day as local. A bare "2027-01-01" would be read as
 * UTC, and west of Greenwich the label would say 31 December.
 */
const dlabel = (day: string): string => dayMonth(new Date(`${day}T00:00`).getTime());

/** A bar chart with one bar for each day. */
export function sparkBars(series: readonly BotDay[], key: 'active' | 'new' | 'messages', height = 120, labels = false): Html {
  // The highest bar sets the scale. The 1 keeps the division below valid for days with only zeros,
  // and gives an empty series a finite top.
  const top = Math.max(1, ...series.map((day) => day[key]));
  const named = `${dlabel(series[0]?.day)} – ${dlabel(series.at(-1)?.day ?? '')}`;
  // Heights are percentages of the top: with a top of 40, a day of 10 gets 25%. Below 3% a bar
  // stays at 3%, so a day with nothing still shows as a stub.
  return html`
    <div class="day-bars" style="--h:${height}px" role="img" aria-label="По дням, ${series.length ? named : 'пока пусто'}">
      ${series.map((day) => html`<i style="--v:${Math.max(3, (day[key] / top) * 100)}%" title="${dlabel(day.day)}: ${fmt(day[key])}"></i>`)}
    </div>
    ${labels && series.length > 0 && html`<div class="day-axis"><span>${dlabel(series[0].day)}</span><span>${dlabel(series.at(-1)!.day)}</span></div>`}`;
}

const figure = (value: string, label: string): Html => html`<span><b>${value}</b>${label}</span>`;

/** The card with a bot's number of users, and buttons for all figures and for a broadcast. */
export function statsCard(box: HTMLElement, bot: Named, signal: AbortSignal): void {
  // On a refresh the old figures stay until the new ones arrive; only an empty box gets the
  // spinner.
  if (!box.childElementCount) fill(box, html`<span class="spin"></span>`);
  fetchStats(bot, signal).then(
    ({ total, today, dau_avg_30, mau, series }) =>
      fill(
        box,
        html`
          <div class="bot-figures">
            ${figure(fmt(total), usersWord(total))}${figure(fmt(today), 'сегодня')}${figure(average(dau_avg_30), 'в среднем в день')}${figure(fmt(mau), 'за 30 дней')}
          </div>
          ${sparkBars(series.slice(-14), 'active', 44)}
          <div><button type="button" class="btn" data-act="stats">Подробнее</button><button type="button" class="btn soft" data-act="cast">Рассылка</button></div>`,
      ),
    (error: Error) => {
      // Closing the page also rejects the request, and that is no failure to report.
      if (!signal.aborted) fill(box, html`<p class="note">Статистика недоступна: ${error.message}</p>`);
    },
  );
}

/** With a decimal comma. */
const average = (value: number): string => String(value).replace('.', ',');

/**
 * An empty `small` leaves out the second line, as for a bot that nobody has blocked.
 */
const tile = (value: string, label: string, small = ''): Html =>
  html`<div class="card"><b>${value}</b>${label}${small && html`<small>${small}</small>`}</div>`;

/**
 * Unlike the card's 14 bars, these charts show the whole series, with the first and last day
 * below.
 */
const chart = (title: string, series: readonly BotDay[], key: 'active' | 'new' | 'messages', height: number): Html =>
  html`<h2 class="section">${title}</h2><div class="card">${sparkBars(series, key, height, true)}</div>`;

const content = (stats: BotStats): Html => html`
  <div class="bot-tiles">
    ${tile(fmt(stats.total), 'всего пользователей')}
    ${tile(fmt(stats.reachable), 'получат рассылку', stats.blocked ? `${fmt(stats.blocked)} заблокировали бота` : '')}
    ${tile(average(stats.dau_avg_7), 'в среднем в день', 'за 7 дней')}
    ${tile(average(stats.dau_avg_30), 'в среднем в день', 'за 30 дней')}
    ${tile(fmt(stats.wau), 'за неделю', 'уникальных')}
    ${tile(fmt(stats.mau), 'за месяц', 'уникальных')}
  </div>
  ${chart('Активные пользователи по дням', stats.series, 'active', 140)}
  ${chart(`Новые пользователи · ${fmt(stats.new_30)} за месяц`, stats.series, 'new', 100)}
  ${chart(`Сообщения боту · ${fmt(stats.messages_30)} за месяц`, stats.series, 'messages', 100)}
  <p class="note">Активный пользователь — тот, кто за день написал боту или нажал его кнопку. Сутки считаются по московскому времени.</p>
  <button type="button" class="btn primary wide" data-act="cast">Сделать рассылку</button>`;

/** The page with all figures of a bot. */
export function openBotStats(bot: Named): void {
  // `remote` redraws the inside of this element, while the click handler sits on the element
  // itself and so outlives each redraw.
  const body = h(html`<div class="page-body"></div>`);
  const { signal } = page({ title: `Статистика @${bot.username}`, body });
  remote<BotStats>(body, { load: () => fetchStats(bot, signal), draw: content, waits: html`<span class="spin"></span>`, signal });
  onActs(body, { cast: (button) => void busy(button, () => openBroadcast(bot)) });
}
