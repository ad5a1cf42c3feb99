/*
 * Lists a chat's roles from senior to junior and lets a manager create, edit and reorder them.
 * `catalogue` holds the last answer, and the acts that need it do nothing until it is there. A
 * move shows at once, because `inOrder` puts the wished order over the stored one, and is then
 * sent. After a successful change `changed` fetches the list again and tells the caller.
 */
import { kindName } from '#common/chats/kindname';
import type { RoleCatalogue, RoleRecord } from '#common/records/roles';
import type { Chat } from '#common/types';
import { roleChip, roleDot } from '#components/rolechip';
import { api } from '#core/api';
import { wish, wished } from '#core/wishes';
import { onActs, showError } from '#kit/actions';
import { type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { remote } from '#kit/remote';
import { row } from '#kit/rows';
import { editEveryone } from '#screens';
import { fetchRoles, givenBy } from './catalogue';
import { roleEditor } from './editor';
import './roles.css';

const SENIORITY =
  'Чем выше роль в списке, тем она старше. Модератор управляет только теми, у кого роль ниже его, и выдаёт только роли ниже своей.';

/** A copy of the list with two neighbours swapped. */
const swapped = <T>(list: readonly T[], at: number, other: number): T[] =>
  list.map((one, i) => (i === at ? list[other] : i === other ? list[at] : one));

export function rolesPage(chat: Chat, onChange = () => {}): void {
  const body = h(html`<div class="page-body"></div>`);
  const { signal } = page({ title: 'Роли', body, chat: chat.id });
  let catalogue: RoleCatalogue | undefined;
  const order = `order of roles ${chat.id}`;

  /** The roles in the order that the user has chosen, also before the service confirms it. */
  const inOrder = ({ roles }: RoleCatalogue): RoleRecord[] =>
    wished(
      order,
      roles.map(({ id }) => id),
    ).flatMap((id) => roles.find((role) => role.id === id) ?? []);
  const draw = () => catalogue && redraw(body, view(chat, catalogue, inOrder(catalogue)));
  const list = remote(body, {
    load: () => fetchRoles(chat, signal),
    // Stores the answer first, since `draw` reads `catalogue` and is also called by `wish`, which
    // has no answer to pass.
    draw(answer) {
      catalogue = answer;
      draw();
    },
    signal,
  });
  const changed = () => {
    void list.reload();
    onChange();
  };

  const move = async (element: HTMLElement, step: -1 | 1) => {
    // Starts from the order on screen, not the stored one, so quick steps add up: moving role 1
    // down twice turns 1, 2, 3 into 2, 1, 3 and then 2, 3, 1.
    const now = catalogue && inOrder(catalogue).map(({ id }) => id);
    // A missing row gives NaN, which `indexOf` never finds, so it ends as -1 like an absent
    // catalogue.
    const at = now?.indexOf(Number(element.closest<HTMLElement>('.role-row')?.dataset.id)) ?? -1;
    if (!now || at < 0) return;
    // The neighbour must exist, or `swapped` would put undefined into the list. The disabled
    // buttons at both ends of the list see to that.
    const ids = swapped(now, at, at + step);
    try {
      const moved = await wish(order, {
        from: now,
        to: ids,
        async send() {
          await api.post(`/api/chats/${chat.id}/roles/order`, { ids });
          // Brings the stored roles into the saved order before the reload has answered, so a
          // redraw in between doesn't need the old one. A role that `ids` lacks has index -1 and
          // comes first.
          catalogue?.roles.sort((a, b) => ids.indexOf(a.id) - ids.indexOf(b.id));
          return true;
        },
        show: draw,
      });
      if (moved) changed();
    } catch (error) {
      showError(error);
      // The order may have failed because somebody else has created or deleted a role.
      void list.reload();
    }
  };
  onActs(body, {
    create: () => catalogue && roleEditor(chat, catalogue, null, changed),
    edit(element) {
      // Without a row the id is NaN, which matches no role, so no editor opens.
      const id = Number(element.closest<HTMLElement>('.role-row')?.dataset.id);
      const role = catalogue?.roles.find((one) => one.id === id);
      if (catalogue && role) roleEditor(chat, catalogue, role, changed);
    },
    up: (element) => move(element, -1),
    down: (element) => move(element, 1),
    everyone: () => editEveryone(chat, changed),
  });
}

/**
 * `roles` comes separately because `catalogue.roles` may still have the order from before a move.
 * At the ends of the list `roles[i - 1]` or `roles[i + 1]` is undefined, which tells `roleRow`
 * that there is no neighbour.
 */
const view = (chat: Chat, catalogue: RoleCatalogue, roles: RoleRecord[]): Html => html`
  <p class="note role-about">Роли — это значки и дополнительные права для участников. Каждая роль действует только ${kindName(chat).here} и больше нигде.</p>
  ${catalogue.can_manage && html`<div class="list">${row('create', 'Создать роль', { icon: 'plus', tint: 'orange' })}</div>`}
  <h2 class="section"><span>Роли</span><span>${roles.length}</span></h2>
  <div class="list">
    ${roles.map((role, i) => roleRow(catalogue, role, roles[i - 1], roles[i + 1]))}
    ${!roles.length && html`<div class="item"><span class="grow">Ролей пока нет</span></div>`}
  </div>
  ${catalogue.server && html`<div class="list">${row('everyone', '👥 Все участники', { sub: 'Общая роль, которая есть у каждого' })}</div>`}
  <p class="note">${SENIORITY} Выдать роль: Участники → нажмите на участника → «${chat.server ? 'Роли' : 'Выдать роль'}».</p>`;

function roleRow(catalogue: RoleCatalogue, role: RoleRecord, above?: RoleRecord, below?: RoleRecord): Html {
  // Names at most four rights. A role without any gives an empty string, hence the fallback.
  const given = givenBy(role, catalogue).slice(0, 4).join(', ') || 'Только значок';
  const what = html`
    ${roleDot(role)}
    <span class="grow">
      <span class="line">${roleChip(role)}${!!role.perms.administrator && html`<span class="tag">все права</span>`}${role.hoist && html`<span class="tag">отдельно</span>`}</span>
      <small>${role.perms.administrator ? 'Администратор' : given} · ${role.members} уч.</small>
    </span>`;
  const step = (act: string, label: string, name: 'arrowUp' | 'down', off: boolean) =>
    html`<button type="button" class="icon-btn" data-act="${act}" aria-label="${label}" title="${label}" ${off && html`disabled`}>${icon(name, 20)}</button>`;
  // A role can't rise past one that the user can't edit. If the first of three roles is locked,
  // the second can only go down and the third only up. Without `can_manage` the row has no
  // `data-act`, so nothing in it reacts.
  return html`
    <div class="${role.editable ? 'item role-row' : 'item role-row role-locked'}" data-id="${role.id}">
      ${catalogue.can_manage ? html`<button type="button" class="item-main" data-act="edit">${what}</button>` : html`<div class="item-main">${what}</div>`}
      ${!role.editable && icon('lock', 20)}
      ${catalogue.can_manage && role.editable && [step('up', 'Выше', 'arrowUp', !above?.editable), step('down', 'Ниже', 'down', !below)]}
    </div>`;
}
