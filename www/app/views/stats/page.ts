/*
 * Opens a page with the statistics of a chat for a chosen number of days. load fetches the
 * numbers, chartsOf turns them into series and content draws the tiles and cards; bindHover then
 * gets the same series and connects the line charts to the pointer and the keyboard. The keys of
 * Charts link these steps: lineCard writes one into data-chart, and bindHover looks the series up
 * by it. Each load takes a check of its own from latest, and its answer is drawn only while that
 * check still holds.
 */
import { counted, fnum, plural, shortTime } from '#common/format';
import { coins } from '#common/money';
import type { ChatStats } from '#common/records/stats';
import type { Chat } from '#common/types';
import { mediaUrl } from '#core/address';
import { ApiError, api } from '#core/api';
import { latest, sleep } from '#core/async';
import { onActs } from '#kit/actions';
import { againButton } from '#kit/again';
import { avatar } from '#kit/avatar';
import { choices } from '#kit/choices';
import { $, each, fill, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { emptyState } from '#kit/states';
import { openChat } from '#screens';
import { barChart, bindHover, type ChartSeries, lineChart } from './charts';
import './stats.css';

const PERIODS = [7, 30, 90];
const ANSWER_WITHIN = 20_000;
const WEEK = ['Пн', 'Вт', 'Ср', 'Чт', 'Пт', 'Сб', 'Вс'];

type Charts = Record<'members' | 'flow' | 'views' | 'revenue', ChartSeries[]>;

/**
 * In a group the views key holds messages and readers rather than views, so that content can draw
 * either kind of chat with the same line call.
 */
function chartsOf({ type, members, joins, leaves, views, reach, messages, revenue }: ChatStats): Charts {
  const channel = type === 'channel';
  return {
    members: [{ name: channel ? 'Подписчики' : 'Участники', data: members, color: '#4f8bff', area: true, fromMin: true }],
    flow: [
      { name: 'Пришли', data: joins, color: '#34c759' },
      { name: 'Ушли', data: leaves, color: '#ff3b30' },
    ],
    views: [
      { name: channel ? 'Просмотры' : 'Сообщения', data: channel ? views : messages, color: '#ff9500', area: true },
      { name: channel ? 'Уникальные зрители' : 'Читали', data: reach, color: '#af52de' },
    ],
    revenue: [{ name: 'Доход', data: revenue, color: '#30b0c7', area: true, fmt: coins }],
  };
}

/**
 * The minus sign is written out and fnum gets the positive amount, so -2 doesn't end up with two
 * signs.
 */
function change(value: number): Html {
  if (!value) return html`<small>0</small>`;
  return value > 0 ? html`<small class="stat-up">+${fnum(value)}</small>` : html`<small class="stat-fall">−${fnum(-value)}</small>`;
}

/**
 * A string in more gets a small element of its own, markup goes in as it is, and false adds
 * nothing, which lets callers write a condition with &&.
 */
const tile = (name: string, value: string | Html, more: string | Html | false = false, cls = ''): Html =>
  html`<div class="${cls}"><small>${name}</small><b>${value}</b>${typeof more === 'string' ? html`<small>${more}</small>` : more}</div>`;

function tiles({ type, summary, revenue_by_source: { subscriptions, paid_posts, tips } }: ChatStats): Html {
  const { members, net, joined, left, prev_joined, avg_views, err, reach, views, messages, revenue } = summary;
  const channel = type === 'channel';
  // A source of zero stays 0 here and falls out at filter(Boolean) below. With 10 from
  // subscriptions, nothing from posts and 2.5 from tips, two parts are joined; with nothing at all
  // the tile names the possible sources instead.
  const sources = [
    subscriptions && `подписки ${coins(subscriptions)}`,
    paid_posts && `платные посты ${coins(paid_posts)}`,
    tips && `чаевые ${coins(tips)}`,
  ];
  // A channel has the revenue tile even at zero, a group only when its revenue isn't zero.
  return html`
    <div class="stat-tiles">
      ${tile(channel ? 'Подписчики' : 'Участники', fnum(members), change(net))}
      ${tile(
        'Пришли / ушли',
        html`<span class="stat-up">+${fnum(joined)}</span> <span class="stat-fall">−${fnum(left)}</span>`,
        prev_joined > 0 && `прошлый период: +${fnum(prev_joined)}`,
      )}
      ${channel ? tile('Средний охват поста', fnum(avg_views), `ERR ${err}%`) : tile('Сообщений', fnum(messages))}
      ${channel ? tile('Уникальный охват', fnum(reach), counted(views, 'просмотр', 'просмотра', 'просмотров')) : tile('Читали', fnum(reach), 'уникальных')}
      ${
        (channel || revenue !== 0) &&
        tile('Доход за период', coins(revenue), sources.filter(Boolean).join(' · ') || 'платные подписки, посты и чаевые', 'all')
      }
    </div>`;
}

const card = (title: string, sub: string, content: Html): Html =>
  html`<article class="stat-card"><h3 aria-level="2">${title}</h3>${sub && html`<small>${sub}</small>`}${content}</article>`;

/**
 * bindHover needs both the data-chart key and the stat-told element; it skips a card that lacks
 * either.
 */
const lineCard = (key: keyof Charts, title: string, sub: string, chart: Html): Html =>
  html`<article class="stat-card" data-chart="${key}"><h3 aria-level="2">${title}</h3>${sub && html`<small>${sub}</small>`}<div class="stat-told" aria-live="polite"></div>${chart}</article>`;

function busiest(hours: number[]): string {
  const most = Math.max(...hours);
  if (!most) return 'данные появятся, когда публикации начнут читать';
  // Of equal hours the earliest is named. The remainder below takes the hour after 23 back to 0.
  const hour = hours.indexOf(most);
  return `чаще всего — с ${hour}:00 до ${(hour + 1) % 24}:00 (МСК)`;
}

/**
 * Gives false for zero, so a post without reactions shows no heart.
 */
const count = (sign: Html, value: number, title: string): Html | false =>
  value > 0 && html`<span title="${title}">${sign}${fnum(value)}</span>`;

function bestPosts(top: NonNullable<ChatStats['top']>): Html {
  if (!top.length) return html`<p class="note">За этот период публикаций нет</p>`;
  const post = ({ id, thumb, preview, created_at, views, reactions, comments }: (typeof top)[number], at: number) => html`
    <button type="button" class="item" data-act="post" data-id="${id}">
      <span class="stat-place">${at + 1}</span>${thumb && html`<img src="${mediaUrl(thumb)}" alt="" loading="lazy">`}
      <span class="grow">
        <b class="name">${preview}</b>
        <small class="stat-counts">
          <span>${shortTime(created_at)}</span><span title="Просмотры">${icon('eye', 16)}${fnum(views)}</span>
          ${count(html`❤ `, reactions, 'Реакции')}${count(icon('comment', 16), comments, 'Комментарии')}
        </small>
      </span>
    </button>`;
  return html`<div class="stat-rows">${each(top, post)}</div>`;
}

const busyPeople = (top: NonNullable<ChatStats['top_members']>): Html => html`
  <div class="stat-rows">${each(
    top,
    ({ user, messages }, at) => html`
      <div class="item"><span class="stat-place">${at + 1}</span>${avatar(user, 34)}
        <span class="grow"><b class="name">${user.name}</b><small>${plural(messages, 'сообщение', 'сообщения', 'сообщений')}</small></span></div>`,
  )}</div>`;

function content(stats: ChatStats, charts: Charts): Html {
  const { type, days, hours, weekdays, top = [], top_members = [] } = stats;
  const channel = type === 'channel';
  // The key must be the one given to the surrounding lineCard, or the card would tell the values
  // of another chart.
  const line = (key: keyof Charts) => lineChart(days, charts[key]);
  return html`
    ${tiles(stats)}
    <div class="stat-list">
      ${lineCard('members', channel ? 'Рост подписчиков' : 'Рост участников', '', line('members'))}
      ${lineCard('flow', channel ? 'Подписки и отписки' : 'Вступили и вышли', 'по дням', line('flow'))}
      ${lineCard(
        'views',
        channel ? 'Охват' : 'Активность',
        channel ? 'просмотры публикаций и уникальные зрители' : 'сообщения и читатели по дням',
        line('views'),
      )}
      ${card(
        'Когда аудитория активна',
        busiest(hours),
        barChart(
          hours.map((_, hour) => String(hour)),
          hours,
        ),
      )}
      ${card('По дням недели', '', barChart(WEEK, weekdays, { color: '#5856d6' }))}
      ${channel && card('Лучшие публикации', 'просмотры, реакции и комментарии', bestPosts(top))}
      ${!channel && top_members.length > 0 && card('Самые активные', 'по числу сообщений', busyPeople(top_members))}
      ${lineCard('revenue', 'Доход', 'после комиссии платформы', line('revenue'))}
    </div>
    <p class="note">Просмотры и активность считаются с момента обновления до версии 2.7. Время — московское.</p>`;
}

/** The statistics of a group or channel. */
export function openStats({ id }: Chat): void {
  // 30 days is marked from the start, and that is the period the first load asks for.
  const period = (days: number) =>
    html`<button type="button" role="radio" aria-checked="${days === 30}" data-value="${days}">${plural(days, 'день', 'дня', 'дней')}</button>`;
  const body = h(html`
    <div class="page-body stat-page">
      <div class="segmented" role="radiogroup" aria-label="Период"><i class="slide-mark"></i>${PERIODS.map(period)}</div>
      <div class="stat-body"></div>
    </div>`);
  const { signal } = page({ title: 'Статистика', body, chat: id });
  const [bar, box] = [$('.segmented', body)!, $('.stat-body', body)!];
  const begin = latest();

  const load = async () => {
    const current = begin();
    bar.ariaBusy = 'true';
    try {
      // This only ends the wait; the request itself isn't cancelled by it. If the answer wins,
      // this promise still rejects later, but Promise.race has already attached a handler, so no
      // unhandled rejection is reported.
      const late = sleep(ANSWER_WITHIN).then(() => {
        throw new ApiError('Сервер долго не отвечает');
      });
      const stats = await Promise.race([api.get<ChatStats>(`/api/chats/${id}/stats?days=${periods.value}`, { signal }), late]);
      // An outdated load leaves without touching ariaBusy, because the newer one has set it and
      // clears it when done.
      if (!current() || signal.aborted) return;
      const charts = chartsOf(stats);
      fill(box, content(stats, charts));
      // Has to come after fill, since it searches box for the cards.
      bindHover(box, stats.days, charts, fnum);
    } catch (error) {
      if (!current() || signal.aborted) return;
      // The page shows only the message, so an error of any other kind is logged whole as well.
      if (!(error instanceof ApiError)) console.error(error);
      const why = error instanceof Error ? error.message : String(error);
      fill(box, emptyState('poll', 'Не удалось загрузить статистику', why, againButton(error)));
    }
    bar.ariaBusy = null;
  };
  // Puts the spinner in place of the content, for the first load and for a retry. A change of
  // period calls load alone, so the old numbers stay until the answer comes.
  const begun = () => {
    fill(box, html`<div class="stat-wait"><i class="spin"></i></div>`);
    void load();
  };
  const periods = choices(bar, () => void load());
  onActs(body, { again: begun, post: ({ dataset }) => void openChat(id, null, { jumpTo: Number(dataset.id) }) });
  // Has to come after periods is set: load reads that const at once, and reading it before its
  // declaration has run would throw.
  begun();
}
