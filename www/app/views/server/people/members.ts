/*
 * Shows the members of a server as a searchable list and opens a menu of actions for the one that
 * is clicked. Each load turns the groups of the answer into one flat list of headings and members,
 * and keeps the answer for the menu, which needs its roles and rights. Actions that can change a
 * member finish by reloading the list, so the rows come from the service again and aren't patched
 * in place. Editing roles loads a separate catalogue first, because that one tells which roles the
 * user may give.
 */
import type { MemberGroup, ServerMember, ServerMembers } from '#common/records/server';
import type { Role } from '#common/types';
import { giveRoles } from '#components/memberroles';
import { roleChip } from '#components/rolechip';
import { api } from '#core/api';
import { all, record } from '#core/records';
import { isMe } from '#core/state';
import { avatar } from '#kit/avatar';
import { $, colour, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page, stillWanted } from '#kit/pages';
import { remoteList } from '#kit/remotelist';
import { checkRow } from '#kit/rows';
import { actionSheet } from '#kit/sheet';
import { emptyState } from '#kit/states';
import { openPrivate, openUser, rolesPage } from '#screens';
import type { ServerView } from '../page/view';
import { checkRole, serverMembers } from '../records';
import { checkPerms } from '../rights/check';
import { mayModerate, moderate } from '../rights/moderate';
import { activityHtml } from './activity';
import { editNick } from './nick';
import './members.css';

const catalogue = record<{ roles: (Role & { editable?: boolean })[] }>({ roles: all(checkRole) }, ['roles']);

/**
 * The query is encoded so that characters such as & or # stay part of the search text. An empty
 * query is what the list sends when it opens.
 */
const membersOf = (id: number, query: string, signal?: AbortSignal): Promise<ServerMembers> =>
  api.get(`/api/servers/${id}/members?q=${encodeURIComponent(query)}`, { as: serverMembers, signal });

/** A row of the list: the heading of a group, or a member. */
type MemberRow = { id: string; group: MemberGroup } | { id: number; member: ServerMember; ends: string };

/**
 * Heading ids are strings such as 'group 0', so they can't clash with the numeric ids of members.
 * The ends mark the outer rows of a group: three members get 'first', '' and 'last', and a single
 * one gets 'first last'.
 */
const rowsOf = ({ groups }: ServerMembers): MemberRow[] =>
  groups.flatMap((group, at) => [
    { id: `group ${at}`, group },
    ...group.members.map((member, i, { length }) => ({
      id: member.id,
      member,
      ends: [i === 0 && 'first', i === length - 1 && 'last'].filter(Boolean).join(' '),
    })),
  ]);

function memberRow(who: ServerMember, ends: string): Html {
  const { name, online, role, role_color, role_icon, is_bot, activity, title, real_name } = who;
  const tint = colour(role_color);
  // One line is shown at most: the activity comes first, then the title, then the real name.
  const sub = activityHtml(activity, 'name') ?? ((title || real_name) && html`<span class="name">${title || real_name}</span>`);
  return html`
    <button type="button" class="item ${ends} ${!online && 'away'}">
      ${avatar(who, 38, { online })}
      <span class="grow">
        <span class="line"><b class="name ${tint && 'role-name'}" ${tint && html`style="--c:${tint}"`}>${name}</b>${role_icon && html`<i>${role_icon}</i>`}${role === 'owner' && html`<i title="Владелец">👑</i>`}${is_bot && html`<span class="tag">БОТ</span>`}</span>
        ${sub && html`<small>${sub}</small>`}
      </span>
    </button>`;
}

const titleRow = ({ title, color, icon: sign, members }: MemberGroup): Html => {
  const tint = colour(color);
  return html`<h3 aria-level="2" class="section ${tint && 'role-name'}" ${tint && html`style="--c:${tint}"`}>${sign && `${sign} `}${title} — ${members.length}</h3>`;
};

/** The page with all members, grouped by the roles that are shown apart. */
export function openMembers(server: ServerView): void {
  const { chat, data } = server;
  // These rights decide about the button for roles in the header; the menu of a member checks its
  // own.
  const ranks = data?.can_manage || data?.can_roles || data?.is_staff;
  const body = h(html`<div class="page-body srv-people"></div>`);
  const { el, signal } = page({
    title: 'Участники',
    body,
    chat: chat.id,
    actions: ranks
      ? html`<button type="button" class="icon-btn" data-roles title="Роли" aria-label="Роли">${icon('crown')}</button>`
      : undefined,
  });
  // The last loaded answer. A menu takes its roles and can_manage from here, so they belong to the
  // rows on the screen.
  let last: ServerMembers | undefined;
  const people = remoteList<MemberRow>(body, {
    search: 'Найти участника',
    async load({ query }) {
      last = await membersOf(chat.id, query, signal);
      return rowsOf(last);
    },
    row: (row) => ('group' in row ? titleRow(row.group) : memberRow(row.member, row.ends)),
    height: 56,
    empty: emptyState('users', 'Никого не нашлось'),
    acts: { open: (row) => 'member' in row && last && memberMenu(server, row.member, last, reload) },
    signal,
  });
  // The list above refers to this function before it is declared. That works because the reference
  // is read on a click, when this line has already run.
  const reload = () => void people.reload();
  $('[data-roles]', el)?.addEventListener('click', () => void rolesPage(chat, reload));
}

async function memberMenu(server: ServerView, who: ServerMember, { roles, can_manage }: ServerMembers, reload: () => void): Promise<void> {
  const { data } = server;
  const { id, name, real_name } = who;
  const mine = isMe(who);
  // Ids without a matching role are left out: with roles 1 and 99, and just 1 known, the menu
  // shows one name.
  const named = roles.filter((role) => who.roles.includes(role.id)).map((role) => role.name);
  const run = await actionSheet<() => unknown>(
    [
      { label: 'Профиль', icon: 'user', value: () => openUser(id) },
      !mine && { label: 'Написать', icon: 'comment', value: () => openPrivate(id) },
      can_manage && {
        label: 'Роли',
        sub: who.roles.length ? named.join(', ') : 'Нет ролей',
        icon: 'crown',
        value: () => chooseRoles(server, who, reload),
      },
      (data?.can_nicks || mine) && {
        label: 'Изменить ник',
        icon: 'edit',
        async value() {
          // With a real_name, name holds the nickname: «Искра» is the text to edit and «Вера» the
          // person in the title. Without one there is no nickname yet, so the field starts empty.
          await editNick(server, id, real_name ? name : '', real_name || name);
          reload();
        },
      },
      !mine &&
        mayModerate(server, who) &&
        who.role !== 'owner' && {
          label: 'Модерация',
          sub: 'Тайм-аут, выгнать, забанить, голос',
          icon: 'gavel',
          async value() {
            await moderate(server, who);
            reload();
          },
        },
      can_manage && {
        label: 'Проверить права',
        sub: 'Что он может в каждом канале',
        icon: 'shield',
        value: () => checkPerms(server, who),
      },
    ],
    name,
  );
  await run?.();
}

/** Edits a member's roles. Roles that the user can't manage are disabled. */
async function chooseRoles({ chat }: ServerView, who: ServerMember, reload: () => void): Promise<void> {
  // Drops the answer if the user has moved on during the request.
  const wanted = stillWanted();
  const { roles } = await api.get(`/api/chats/${chat.id}/roles`, { as: catalogue });
  if (!wanted()) return;
  giveRoles({
    chat: chat.id,
    who,
    roles,
    held: who.roles,
    // A role is disabled just when editable is false; a role without the field can be changed.
    row: (role: Role & { editable?: boolean }, on) =>
      checkRow('role', html`<span>${roleChip(role)}</span>`, on, { id: role.id, disabled: role.editable === false }),
    // Reads the member's present roles by searching the list for their username or name. The
    // search may match others too, so the id decides. The result is undefined if the member isn't
    // found.
    load: async () =>
      (await membersOf(chat.id, who.username ?? who.name)).groups.flatMap(({ members }) => members).find(({ id }) => id === who.id)?.roles,
    onDone: reload,
  });
}
