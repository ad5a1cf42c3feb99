/*
 * Shows the log of staff actions as a list that is loaded whole through a remote list. Each answer
 * is checked by `read`, and its entries get their index as an id before `row` draws them. The list
 * is drawn again every minute from the entries it already has.
 */
import { ago } from '#common/format';
import { own } from '#common/own';
import type { ActionLogEntry } from '#common/records/admin';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { all, checkUser, number, record, text, word } from '#core/records';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { remoteList } from '#kit/remotelist';
import type { StaffTab, Tab } from '../tab';
import { ACTIONS } from '../tables';

/**
 * Only `action` is listed as required, and a missing time becomes 0.
 */
const read = all(
  record<ActionLogEntry>({ action: word, admin: checkUser, target: checkUser, details: text, created_at: number }, ['action'], {
    created_at: 0,
  }),
);

/** The log of the staff's actions and automatic events. */
function log(box: HTMLElement, { signal }: Tab): void {
  const list = remoteList<ActionLogEntry>(box, {
    // Entries have no ids, so their index is used. The list always loads as a whole.
    load: async () => (await api.get('/api/admin/logs', { as: read, signal })).map((entry, id) => ({ ...entry, id })),
    // An entry without an admin was made automatically and gets another icon and colour. An action
    // that `ACTIONS` doesn't know is shown by its raw key.
    row: ({ action, admin, target, details, created_at }) => html`
      <div class="item">
        <span class="tile ${admin ? 'violet' : 'orange'}">${icon(admin ? 'shield' : 'bot', 20)}</span>
        <span class="grow"><span>${own(ACTIONS, action) ?? action}${target && html` → <b>@${target.username}</b>`}</span><small>${
          admin ? admin.name : 'Автоматически'
        } · ${ago(created_at)}${details && ` · ${details}`}</small></span>
      </div>`,
    empty: html`<div class="list"><div class="item"><span class="grow">Журнал пуст</span></div></div>`,
    signal,
  });
  // Keeps the "ago" texts current without a request. An empty list is skipped.
  bus.on('minute', () => list.items.length && list.show(list.items), { signal });
}

export default {
  key: 'log',
  title: 'Журнал',
  icon: 'archive',
  sub: 'Журнал действий администраторов',
  place: ['Система', 4],
  duty: 'service',
  draw: log,
} satisfies StaffTab;
