/*
 * Turns a loaded account into the markup of its admin card: who it is, its figures, the permitted
 * actions and the last operations. It attaches no handlers. UserCard puts the result on a sheet
 * and ties the buttons to ACTS by their data-act.
 */
import { ago, pluralForm } from '#common/format';
import { coins, fmt } from '#common/money';
import { own } from '#common/own';
import type { AdminUserCard } from '#common/records/admin';
import { isMe } from '#core/state';
import { avatar } from '#kit/avatar';
import { type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { vb } from '#kit/names';
import { KIND } from '../tables';
import { writtenDay } from '../who';

/**
 * Gives the date in the time zone of the admin's device, in the form 31.01.2027.
 */
const day = (time: number): string => new Date(time).toLocaleDateString('ru-RU');

/**
 * The act has to match a key of ACTS. The tone is one more CSS class, such as danger.
 */
const action = (act: string, name: IconName, label: string, tone = ''): Html =>
  html`<button type="button" class="action ${tone}" data-act="${act}">${icon(name)}<span class="grow">${label}</span></button>`;

/** The content of an account's card. */
export function content(user: AdminUserCard): Html {
  const { id, username, created_at, birth_date, banned, ban_reason, premium, premium_until, verified, is_admin, above, history } = user;
  // Pairs of value and label, in the order shown. premium_until is read only while premium is set;
  // otherwise a dash takes its place.
  const figures: [value: string | number, name: string][] = [
    [coins(user.balance), 'баланс'],
    [coins(user.earned), 'заработал'],
    [coins(user.withdrawn), 'выведено'],
    [fmt(user.messages), pluralForm(user.messages, 'сообщение', 'сообщения', 'сообщений')],
    [user.sessions, pluralForm(user.sessions, 'устройство', 'устройства', 'устройств')],
    [premium ? day(premium_until) : '—', 'Premium до'],
  ];
  // The flags choose the buttons. For above: false, is_admin: true, banned: false they are
  // balance, premium, badge and profile; once such an admin is banned, unban joins them, as that
  // button doesn't depend on is_admin. With above set, only profile is left. The birthday gets its
  // ' · ' only when a joining date stands before it, and filter(Boolean) keeps an empty comment
  // from leaving a stray dot.
  return html`
    <div class="adm-user">
      ${avatar(user, 64, { online: !!user.online })}
      <span class="grow">
        <span class="line"><b class="name">${user.name}</b>${vb({ ...user, emoji_status: undefined })}</span>
        <small>@${username} · ID ${id}</small>
        <small>${created_at && `С нами с ${day(created_at)}`}${birth_date && `${created_at ? ' · ' : ''}д.р. ${writtenDay(birth_date)}`}</small>
      </span>
    </div>
    ${banned && html`<div class="adm-ban">${icon('lock', 20)}<span>Заблокирован${ban_reason && `: ${ban_reason}`}</span></div>`}
    <div class="adm-sum">${figures.map(([value, name]) => html`<span><b>${value}</b>${name}</span>`)}</div>
    <div class="actions">
      ${
        !above &&
        html`
          ${action('balance', 'wallet', 'Начислить или списать')}
          ${action('premium', 'crown', premium ? 'Продлить или снять Premium' : 'Выдать Premium')}
          ${action('badge', 'verified', verified ? 'Снять галочку' : 'Выдать галочку')}`
      }
      ${action('profile', 'user', 'Открыть профиль')}
      ${
        !above &&
        !is_admin &&
        html`
          ${action('addresses', 'globe', 'IP-адреса и мультиаккаунты')}
          ${action('purge', 'trash', 'Удалить все сообщения', 'danger')}
          ${action('banAddress', 'ban', 'Бан по IP', 'danger')}`
      }
      ${!above && (banned ? action('unban', 'check', 'Разблокировать', 'adm-free') : !is_admin && action('ban', 'lock', 'Заблокировать', 'danger'))}
    </div>
    ${above && html`<p class="note">${isMe({ id }) ? 'О вас' : 'Об этом сотруднике'} решает тот, кто старше по роли.</p>`}
    <h2 class="section">Последние операции</h2>
    <div class="list">${
      history.length
        ? history.map(
            ({ kind, comment, created_at, incoming, amount }) => html`
              <div class="item">
                <span class="grow">${own(KIND, kind) ?? kind}<small>${[comment, ago(created_at)].filter(Boolean).join(' · ')}</small></span>
                <b class="value${incoming && ' adm-plus'}">${incoming ? '+' : '−'}${coins(amount)}</b>
              </div>`,
          )
        : html`<div class="item"><span class="grow">Нет операций</span></div>`
    }</div>`;
}
