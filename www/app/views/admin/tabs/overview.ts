import { pluralForm } from '#common/format';
import { fmt } from '#common/money';
import type { AdminCharts, AdminStats } from '#common/records/admin';
import { api } from '#core/api';
import { latest } from '#core/async';
import { bus } from '#core/bus';
import { onActs, showError } from '#kit/actions';
import { $, type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { redraw } from '#kit/redraw';
import { row } from '#kit/rows';
import { renderCharts } from '../charts';
import type { Tab } from '../panel';
import type { TabKey } from '../tables';

const alerts = ({ reports, withdrawals, verifications, bugs, withdraw_pending_sum }: AdminStats): Html | false => {
  const waiting: [count: number | undefined, text: string, colour: string, tab: TabKey][] = [
    [reports, 'Новых жалоб', '#ff5d55', 'rep'],
    [withdrawals, `Заявок на вывод · ${fmt(withdraw_pending_sum)} ₽`, '#ffb020', 'wd'],
    [verifications, 'Заявок на верификацию', '#3e8bff', 'vf'],
    [bugs, 'Новых сообщений об ошибках', '#8f5cff', 'bugs'],
  ];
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

const content = (stats: AdminStats): Html => html`
  ${alerts(stats)}
  <div class="adm-figures">
    <button type="button" data-act="go" data-id="users">${icon('users', 22)}<b>${fmt(stats.users)}</b>${pluralForm(stats.users, 'пользователь', 'пользователя', 'пользователей')}<small>+${fmt(stats.users_today)} сегодня</small></button>
    ${figure('bolt', fmt(stats.online), 'сейчас онлайн')}${figure('chat', fmt(stats.messages_today), `${pluralForm(stats.messages_today, 'сообщение', 'сообщения', 'сообщений')} сегодня`)}
    ${figure('crown', fmt(stats.premium), 'Premium')}${figure('verified', fmt(stats.verified), 'с галочкой')}
    ${figure('wallet', `${fmt(stats.balances)} ₽`, 'на балансах')}
  </div>
  <h2 class="section">Динамика<small>последние 30 дней</small></h2>
  <div data-keep="charts"><span class="spin"></span></div>
  <div class="adm-two">
    <section>
      <h2 class="section">Деньги</h2>
      <div class="list">
        ${sum('coins', 'Заработано сегодня', stats.earned_today)}${sum('trophy', 'Заработано всего', stats.earned_total)}
        ${row('go', 'Ждут вывода', { icon: 'clock', id: 'wd', value: `${fmt(stats.withdraw_pending_sum)} ₽` })}
        ${sum('checks', 'Выплачено', stats.withdraw_paid_sum)}
      </div>
    </section>
    <section>
      <h2 class="section">Быстрые действия</h2>
      <div class="list">
        ${row('go', 'Рассылка всем', { icon: 'megaphone', id: 'more', sub: 'Пост в официальный канал и уведомление' })}
        ${row('chat', 'Общий чат Vantiro', { icon: 'group', id: stats.community_id ?? '', sub: 'Вы — главный администратор группы' })}
        ${row('go', 'Заработок и вывод', { icon: 'coins', id: 'more', sub: 'Ставки, лимиты и правила вывода' })}
        ${row('go', 'Найти пользователя', { icon: 'search', id: 'users', sub: 'По имени, @логину или ID' })}
      </div>
    </section>
  </div>`;

const sum = (sign: IconName, label: string, rubles: number): Html =>
  html`<div class="item">${icon(sign, 22)}<span class="grow">${label}</span><span class="value">${fmt(rubles)} ₽</span></div>`;

/** What waits, and how the service is doing. */
export default async function overview(box: HTMLElement, { signal, show, setCounts, onNews }: Tab): Promise<void> {
  const begin = latest();
  const load = async () => {
    const newest = begin();
    const stats = await api.get<AdminStats>('/api/admin/stats', { signal });
    if (signal.aborted || !newest()) return;
    setCounts(stats);
    redraw(box, content(stats));
  };
  await load();
  onActs(
    box,
    {
      go: ({ dataset }) => show(dataset.id as TabKey),
      chat: ({ dataset }) => (dataset.id ? bus.emit('open:chat', Number(dataset.id)) : show('more')),
    },
    { signal },
  );
  const place = $('[data-keep="charts"]', box);
  if (!place) return;
  const drawCharts = () =>
    api.get<AdminCharts>('/api/admin/charts?days=30', { signal }).then(
      (charts) => (Array.isArray(charts?.labels) ? renderCharts(place, charts) : place.replaceChildren()),
      () => place.replaceChildren(),
    );
  void drawCharts();
  onNews(() => {
    // The charts hadn't come before the line was lost.
    if (!place.hasChildNodes()) void drawCharts();
    return load().catch(showError);
  });
}
