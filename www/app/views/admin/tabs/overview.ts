/*
 * Builds the start tab for staff: waiting requests, key figures, charts for 30 days, money and
 * shortcuts. Two blocks load independently, one for the statistics and one for the charts. The
 * statistics also feed the counters of the surrounding page and the section `end`, which stands
 * outside both blocks. Buttons carry a tab key in `data-id`, and a shared handler on the box opens
 * that tab.
 */
import { pluralForm } from '#common/format';
import { fmt } from '#common/money';
import type { AdminCharts, AdminStats } from '#common/records/admin';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { type Check, object } from '#core/records';
import { onActs } from '#kit/actions';
import { type Html, h, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { redraw } from '#kit/redraw';
import { row } from '#kit/rows';
import { block } from '../block';
import { chartCards } from '../charts';
import type { StaffTab, Tab } from '../tab';

const alerts = ({ reports, withdrawals, verifications, bugs, withdraw_pending_sum }: AdminStats): Html | false => {
  // The last item is the key of the tab that deals with such requests. It has to match the `key`
  // of that tab, since it goes to `show` unchanged.
  const waiting: [count: number | undefined, text: string, colour: string, tab: string][] = [
    [reports, 'Новых жалоб', '#ff5d55', 'rep'],
    [withdrawals, `Заявок на вывод · ${fmt(withdraw_pending_sum)} ₽`, '#ffb020', 'wd'],
    [verifications, 'Заявок на верификацию', '#3e8bff', 'vf'],
    [bugs, 'Новых сообщений об ошибках', '#8f5cff', 'bugs'],
  ];
  // Drops both 0 and missing counts. With 3 reports and no other requests a single row remains;
  // with none at all the function returns false and no empty list is drawn.
  const rows = waiting.filter(([count]) => count);
  return (
    rows.length > 0 &&
    html`<div class="list adm-alerts">${rows.map(
      ([count, text, colour, tab]) =>
        html`<button type="button" class="item" style="--c:${colour}" data-act="go" data-id="${tab}"><span class="grow">${text}</span><span class="badge">${count}</span>${icon('chevron', 20)}</button>`,
    )}</div>`
  );
};

const figure = (sign: IconName, value: string, label: string): Html => html`<div>${icon(sign, 22)}<b>${value}</b>${label}</div>`;

const figures = (stats: AdminStats): Html => html`
  <div class="adm-figures">
    <button type="button" data-act="go" data-id="users">${icon('users', 22)}<b>${fmt(stats.users)}</b>${pluralForm(stats.users, 'пользователь', 'пользователя', 'пользователей')}<small>+${fmt(stats.users_today)} сегодня</small></button>
    ${figure('bolt', fmt(stats.online), 'сейчас онлайн')}${figure('chat', fmt(stats.messages_today), 'сообщений сегодня')}
    ${figure('crown', fmt(stats.premium), 'Premium')}${figure('verified', fmt(stats.verified), 'с галочкой')}
    ${figure('wallet', `${fmt(stats.balances)} ₽`, 'на балансах')}
  </div>`;

const sum = (sign: IconName, label: string, rubles: number): Html =>
  html`<div class="item">${icon(sign, 22)}<span class="grow">${label}</span><span class="value">${fmt(rubles)} ₽</span></div>`;

const money = (stats: AdminStats): Html => html`
  <section>
    <h2 class="section">Деньги</h2>
    <div class="list">
      ${sum('coins', 'Заработано сегодня', stats.earned_today)}${sum('trophy', 'Заработано всего', stats.earned_total)}
      ${row('go', 'Ждут вывода', { icon: 'clock', id: 'wd', value: `${fmt(stats.withdraw_pending_sum)} ₽` })}
      ${sum('checks', 'Выплачено', stats.withdraw_paid_sum)}
    </div>
  </section>`;

/**
 * Drawn twice: at first without an id, then with the one from the statistics. Until an id is known
 * the chat row holds an empty one, and its handler opens the "more" tab instead.
 */
const shortcuts = (community_id?: number): Html => html`
  <section>
    <h2 class="section">Быстрые действия</h2>
    <div class="list">
      ${row('go', 'Рассылка всем', { icon: 'megaphone', id: 'more', sub: 'Пост в официальный канал и уведомление' })}
      ${row('chat', 'Общий чат Vantiro', { icon: 'group', id: community_id ?? '', sub: 'Вы — главный администратор группы' })}
      ${row('go', 'Заработок и вывод', { icon: 'coins', id: 'more', sub: 'Ставки, лимиты и правила вывода' })}
      ${row('go', 'Найти пользователя', { icon: 'search', id: 'users', sub: 'По имени, @логину или ID' })}
    </div>
  </section>`;

/**
 * Only `labels` is checked to be an array; the other series pass as they came. Returning undefined
 * marks the answer as unreadable.
 */
const readCharts: Check<AdminCharts> = (value) => {
  const charts = object<AdminCharts>(value);
  return Array.isArray(charts?.labels) ? charts : undefined;
};

/** Open requests, and the state of the service. */
function overview(box: HTMLElement, tab: Tab): void {
  const { signal, show, setCounts, onNews } = tab;
  // The shortcuts don't depend on any request, so they can be used while the statistics load or if
  // they fail.
  const end = h(html`<div class="adm-two">${shortcuts()}</div>`);
  const now = block<AdminStats>(tab, {
    load: () => api.get('/api/admin/stats', { signal }),
    draw(stats) {
      // Part of drawing, so every reload also updates the counts outside this tab.
      setCounts(stats);
      // `end` isn't inside the block's own element, so it has to be redrawn here as a side effect.
      // The money section now comes before the shortcuts.
      redraw(end, html`${money(stats)}${shortcuts(stats.community_id)}`);
      return html`${alerts(stats)}${figures(stats)}`;
    },
  });
  const days = block(tab, {
    title: html`Динамика<small>последние 30 дней</small>`,
    load: () => api.get('/api/admin/charts?days=30', { as: readCharts, signal }),
    draw: chartCards,
  });
  box.replaceChildren(now.el, days.el, end);
  // The handlers sit on the box and not on the buttons, so they go on working after the blocks and
  // `end` have been redrawn.
  onActs(
    box,
    {
      go: ({ dataset }) => show(dataset.id!),
      // `dataset` holds strings, while the event gets a number.
      chat: ({ dataset }) => (dataset.id ? bus.emit('open:chat', Number(dataset.id)) : show('more')),
    },
    { signal },
  );
  // News reloads the statistics only. The charts stay as they were loaded.
  onNews(now.reload);
}

export default {
  key: 'home',
  title: 'Обзор',
  icon: 'home',
  sub: 'Ключевые показатели и динамика за 30 дней',
  place: ['Главное', 1],
  duty: 'service',
  news: 'all',
  draw: overview,
} satisfies StaffTab;
