/*
 * Shows a chat's members in a searchable list and opens a sheet of actions for the one that is
 * tapped. The choices are built anew at each opening, from the chat's record at that moment and
 * the user's rights in it. Actions that alter the member end in `changed`, which reloads the list
 * and, when given true, also tells the page that opened this one.
 */
import { kindName } from '#common/chats/kindname';
import { LENGTHS } from '#common/limits';
import { fmt } from '#common/money';
import type { ChatMember } from '#common/types';
import { isAdmin, type MemberChoice, memberList, risingChoices } from '#components/members';
import { setNick } from '#components/nick';
import { owedText } from '#components/owed';
import { pickUsers } from '#components/pickers';
import { rankTag } from '#components/ranks';
import { roleChip } from '#components/rolechip';
import { api } from '#core/api';
import { ignore } from '#core/async';
import { fetchChat } from '#core/chats/chats';
import { isMe } from '#core/state';
import { onActs } from '#kit/actions';
import { confirmDlg, ifChanged, promptDlg } from '#kit/dialog';
import { h, html } from '#kit/html';
import { page } from '#kit/pages';
import { userItem } from '#kit/people';
import { row } from '#kit/rows';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { muteMember, openUser } from '#screens';
import { ban } from './bans';
import { memberRoles, namesOf } from './memberroles';
import type { Managed } from './types';

/**
 * The time is compared with Date.now(), so it is in milliseconds. A missing one counts as 0, and a
 * restriction that has run out stops counting without any change to the record.
 */
const isSilent = ({ muted_until = 0 }: ChatMember): boolean => muted_until > Date.now();

/** The page with all members and the actions for each. */
export function membersPage(managed: Managed, onChange: () => unknown): void {
  const { id } = managed;
  const channel = managed.chat.type === 'channel';
  const title = channel ? 'Подписчики' : 'Участники';
  const body = h(html`<div class="page-body"></div>`);
  const { signal } = page({ title, body, chat: id });

  const list = memberList(body, managed.chat, {
    search: 'Поиск',
    // Channels get no row for adding people. The heading shows a number only while there is no
    // query, and takes the list's length only when the record has no members_count.
    head: ({ length }, query) => html`
      ${!channel && html`<div class="list">${row('add', 'Добавить участников', { icon: 'addUser', tint: 'orange' })}</div>`}
      <h2 class="section">${query ? 'Результаты поиска' : html`<span>${title}</span><span>${fmt(managed.chat.members_count ?? length)}</span>`}</h2>`,
    row: (member) =>
      userItem(member, {
        size: 42,
        sub: isSilent(member) ? '🔇 ограничен' : member.username ? `@${member.username}` : '',
        tag: roleChip(managed.chat.roles?.find((role) => role.id === member.role_id)),
        end: rankTag(member),
      }),
    acts: {
      async open(member) {
        if (isMe(member)) return openUser(member.id);
        // The sheet gives back the chosen function without running it, so the action starts here,
        // and nothing runs when there was no choice.
        const run = await actionSheet(choicesFor(managed, member, changed), member.name);
        await run?.();
      },
    },
    signal,
  });
  // Declared below the list that uses it, which works because `open` runs on a tap, when this
  // constant is already set. The reload isn't awaited, so callers go on at once.
  const changed = (told = false) => {
    void list.reload();
    if (told) onChange();
  };
  const add = async () => {
    const users = await pickUsers({ title: 'Добавить участников', button: 'Добавить' });
    // No result from the picker and an empty choice both end here, before any request.
    if (!users?.length) return;
    await api.post(`/api/chats/${id}/members`, { user_ids: users.map((user) => user.id) });
    toast('Участники добавлены');
    changed();
  };
  onActs(body, { add });
}

/** The actions that the user may take for a member. `changed` gets true when administrators or bans have changed. */
function choicesFor(managed: Managed, member: ChatMember, changed: (told?: boolean) => void): (MemberChoice | false)[] {
  const { id, chat } = managed;
  const { my_rights: rights, server, type } = chat;
  const { name, nick, role } = member;
  const owns = chat.role === 'owner';
  const channel = type === 'channel';
  // Nobody may act on the owner, and only the owner may act on an administrator. For an
  // administrator this is false on another administrator and true on a plain member.
  const mayActOn = role !== 'owner' && (owns || !isAdmin(member));
  const path = `/api/chats/${id}/members/${member.id}`;
  return [
    { label: 'Открыть профиль', icon: 'user', value: () => openUser(member.id) },
    ...risingChoices(chat, member, async () => {
      // The member may have got a newly created role, which is missing in the chat's old record.
      await fetchChat(id).catch(ignore);
      // Runs after the fetch has ended, so that the redrawn list can find the chip of a new role.
      // A failed fetch doesn't hold it back.
      changed(true);
    }),
    !!server &&
      (owns || !!rights?.manage_roles) && {
        label: 'Роли',
        sub: namesOf(chat, member) || 'Нет ролей',
        icon: 'star',
        // `changed` serves as onDone here and gets no true, so the list is reloaded but the
        // administrators and bans aren't counted again.
        value: () => memberRoles(chat, member, changed),
      },
    !!server &&
      (owns || !!rights?.manage_nicks) && {
        label: 'Ник на сервере',
        sub: nick || 'Не задан',
        icon: 'userEdit',
        value() {
          const send = ifChanged(nick ?? '', async (text) => {
            // A falsy result from setNick ends here, without the toast and the reload.
            if (!(await setNick(id, member.id, text))) return;
            toast('Ник сохранён');
            changed();
          });
          return promptDlg(`Ник для ${name}`, nick ?? '', 'Пусто — обычное имя', false, LENGTHS.nick, send);
        },
      },
    mayActOn &&
      !channel && {
        label: isSilent(member) ? 'Снять ограничения' : 'Запретить писать',
        icon: isSilent(member) ? 'mic' : 'micOff',
        async value() {
          await muteMember(chat, member);
          changed();
        },
      },
    mayActOn && {
      label: 'Удалить',
      icon: 'userX',
      danger: true,
      async value() {
        // Awaited before the dialog opens, because the owed text is part of the question itself. A
        // refusal then leaves before the request.
        const text = `${name}${await owedText(chat, member.id)}`;
        if (!(await confirmDlg(`Удалить ${kindName(chat).from}?`, text, 'Удалить', true))) return;
        await api.del(path);
        toast('Удалён(а)');
        changed();
      },
    },
    mayActOn && {
      label: 'Заблокировать',
      sub: 'Удалить и запретить возвращаться',
      icon: 'ban',
      danger: true,
      async value() {
        const text = `${name} будет удалён(а) и не сможет вернуться, пока вы не разблокируете.${await owedText(chat, member.id)}`;
        if (!(await confirmDlg('Заблокировать?', text, 'Заблокировать', true))) return;
        await ban(id, member.id);
        // True makes the settings page count again, since its number of bans has changed.
        changed(true);
      },
    },
  ];
}
