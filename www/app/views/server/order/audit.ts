/*
 * Shows the log of a server's moderation as a page with filters, a list and a button for older
 * entries. A new filter reloads the list from the start, while the button asks for what precedes
 * the oldest entry shown and appends it. Both ways go through `load`, which reads the chosen
 * filter, and end in `note`, which remembers where the next request continues and hides the button
 * when nothing more is expected. Requests carry the page's signal.
 */
import { hm, plural, quoted } from '#common/format';
import { PER_PAGE } from '#common/limits';
import type { AuditEntry } from '#common/records/server';
import type { Chat } from '#common/types';
import { api } from '#core/api';
import { busy, onActs } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { choices } from '#kit/choices';
import { $, each, type Html, h, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { page } from '#kit/pages';
import { remote } from '#kit/remote';
import { rollSideways } from '#kit/strip';
import { auditEntries } from '../records';
import './audit.css';

/** The filters, with the actions of each. */
const FILTERS = {
  Все: '',
  Каналы: 'channel_create,channel_update,channel_delete,channel_access,channels_layout,category_access',
  Роли: 'role_create,role_update,role_delete,member_roles,admin_update,admin_remove,owner_change',
  Наказания: 'kick,ban,unban,timeout,untimeout,voice_kick,voice_mute',
  Сообщения: 'message_delete,pin,unpin',
  Автомодерация: 'automod',
  Настройки: 'settings,server_update,perms,rules_update,automod_update,catalog_update,slowmode,nick',
  Приглашения: 'invite_create,invite_revoke,invite_accept',
};

/** Icons by action, or by the part before the first underscore. */
const ICONS: Partial<Record<string, IconName>> = {
  channel: 'hash',
  role: 'crown',
  member: 'crown',
  admin: 'shield',
  owner: 'crown',
  kick: 'userX',
  ban: 'ban',
  unban: 'unlock',
  timeout: 'timer',
  untimeout: 'timer',
  voice: 'headphones',
  message: 'trash',
  pin: 'pin',
  unpin: 'pin',
  automod: 'shield',
  invite: 'link',
  event: 'calendar',
  emoji: 'smile',
  nick: 'userEdit',
};

const HOUR = 3_600_000;

function timeText(time: number): string {
  // A time slightly ahead of the device's clock gives a negative number and counts as just now.
  // The minutes and hours round down, so 119 seconds are 1 minute.
  const past = Date.now() - time;
  if (past < 60_000) return 'только что';
  if (past < HOUR) return `${Math.floor(past / 60_000)} мин. назад`;
  if (past < 24 * HOUR) return `${Math.floor(past / HOUR)} ч. назад`;
  return `${new Date(time).toLocaleDateString('ru-RU', { day: 'numeric', month: 'short' })}, ${hm(time)}`;
}

/** The details of an entry, in one line. */
function detailsOf({ action, details }: Pick<AuditEntry, 'action' | 'details'>): string {
  // The first detail found decides the line, so the order of the checks matters: an entry with
  // both a reason and minutes shows the reason alone. Only automod joins two details.
  const { reason, text, minutes, roles, count = 0, nick, seconds, changed } = details ?? {};
  if (action === 'automod') return [reason, text && quoted(text)].filter(Boolean).join(' · ');
  if (reason) return reason;
  if (minutes) return `на ${minutes} мин.`;
  if (roles) return roles.length ? `Роли: ${roles.join(', ')}` : 'Роли сняты';
  if (text) return quoted(text);
  if (count > 1) return plural(count, 'сообщение', 'сообщения', 'сообщений');
  // An empty nick means a reset and 0 seconds mean off, so these two are compared with undefined
  // and not just tested for truth.
  if (nick !== undefined) return nick ? `Новый ник: ${nick}` : 'Ник сброшен';
  if (seconds !== undefined) return seconds ? `${seconds} с между сообщениями` : 'выключен';
  return changed?.length ? `Изменено: ${changed.join(', ')}` : '';
}

function entryRow(entry: AuditEntry): Html {
  const { action, text, actor, target_user: person, target, created_at } = entry;
  // Without a person the target moves up to first place, so the row only has to handle `about[0]`
  // and an optional second part.
  const about = [person && html`<b>${person.name}</b>`, target && html`${target}`].filter((part) => !!part);
  const details = detailsOf(entry);
  // An action found neither whole nor by its first part, such as `settings`, gets the clock.
  return html`
    <div class="item">
      ${icon(ICONS[action] ?? ICONS[action.split('_')[0]] ?? 'clock', 20)}${actor && avatar(actor, 30)}
      <div class="grow">
        <p>${actor ? html`<b>${actor.name}</b> ${text}` : html`<b>${text}</b>`}${about.length > 0 && html` ${action === 'automod' && '· '}${about[0]}${about[1] && html` · ${about[1]}`}`}</p>
        ${details && html`<p class="audit-more">${details}</p>`}
        <small>${timeText(created_at)}</small>
      </div>
    </div>`;
}

/** The page with the log of moderation. */
export function openAudit({ id }: Pick<Chat, 'id'>): void {
  const body = h(html`
    <div class="page-body">
      <div class="chips audit-filters" role="radiogroup" aria-label="Что показать">${Object.keys(FILTERS).map(
        (label, i) =>
          html`<button type="button" class="chip" role="radio" aria-checked="${!i}" data-value="${FILTERS[label as keyof typeof FILTERS]}">${label}</button>`,
      )}</div>
      <div class="audit-list"></div>
      <button type="button" class="btn wide" data-act="more" hidden>Показать ещё</button>
    </div>`);
  const { signal } = page({ title: 'Журнал действий', chat: id, body });
  const [chips, list, more] = [...body.children] as HTMLElement[];
  const filter = choices(chips, () => {
    // Hidden until the new list is there, so that an id from the old filter isn't used with the
    // new one.
    more.hidden = true;
    void reload(true);
  });
  rollSideways(chips);

  /** The id of the oldest entry shown. */
  let last: number | undefined;
  const load = async (before?: number): Promise<AuditEntry[]> => {
    const query = `action=${encodeURIComponent(filter.value ?? '')}${before ? `&before=${before}` : ''}`;
    return (await api.get(`/api/servers/${id}/audit?${query}`, { as: auditEntries, signal })).items;
  };
  const note = (items: AuditEntry[]) => {
    last = items.at(-1)?.id ?? last;
    // A full page may be the last one: then the next tap brings no entries, and 0 being less than
    // the page size hides the button.
    more.hidden = items.length < PER_PAGE.audit;
  };
  const { reload } = remote(list, {
    load: () => load(),
    draw(items) {
      // An empty result would otherwise keep the id from the previous filter, because `note` falls
      // back to it.
      last = undefined;
      note(items);
      if (items.length) return html`<div class="list">${each(items, entryRow)}</div>`;
      return html`<div class="empty">${icon('clock', 48)}<p>Здесь будут видны действия администраторов: кто удалил канал, кого выгнали, кто поменял роли.</p></div>`;
    },
    signal,
  });
  onActs(body, {
    more: (button) =>
      void busy(button, async () => {
        // Taken before the wait, so that the check below is about this list and not one drawn
        // meanwhile.
        const rows = $('.list', list);
        const items = await load(last);
        // The user has changed the filter during the request.
        if (!rows?.isConnected) return;
        rows.append(...h(html`<div>${each(items, entryRow)}</div>`).children);
        note(items);
      }),
  });
}
