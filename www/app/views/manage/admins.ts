/*
 * Builds the page that lists a chat's owner and administrators, where the viewer can appoint, edit
 * or remove them as far as their own role allows. That role is read from `managed.chat` when a row
 * is drawn or tapped, not copied when the page opens. `changed` reloads the list and tells the
 * caller; it runs after a removal and is handed to the editors for their own changes.
 */
import { kindName } from '#common/chats/kindname';
import type { Chat, ChatMember } from '#common/types';
import { adminsOf, isAdmin, pickMember } from '#components/members';
import { api } from '#core/api';
import { isMe } from '#core/state';
import { onActs } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { userItem } from '#kit/people';
import { remoteList } from '#kit/remotelist';
import { type Named, row } from '#kit/rows';
import { emptyState } from '#kit/states';
import { adminEditor, configureBot, openUser } from '#screens';
import { ownerTitle } from './ownertitle';
import type { Managed } from './types';

/**
 * The owner needs no explicit right. For others `add_admins` decides, and missing rights count as
 * none.
 */
export const mayAppoint = ({ role, my_rights }: Chat): boolean => role === 'owner' || !!my_rights?.add_admins;

/**
 * A title of the member's own replaces the usual word, and an empty one counts as none. Only
 * owners looking at their own row are told that it can be tapped.
 */
function rankOf(member: ChatMember): string {
  const { role, admin_title, is_bot } = member;
  if (role === 'owner') return `${admin_title || 'Владелец'}${isMe(member) ? ' · нажмите, чтобы изменить' : ''}`;
  return `${is_bot ? 'Бот · ' : ''}${admin_title || 'Администратор'}`;
}

/** The owner can remove any administrator. Others can only resign. */
function removeButton({ role }: Chat, member: ChatMember, named: Named): Html | null {
  // The owner's row has no button for anyone. If the viewer isn't the owner, only their own row
  // gets past this line, where the button means resigning.
  if (member.role === 'owner' || !(role === 'owner' || isMe(member))) return null;
  const label = isMe(member) ? 'Сложить права' : 'Снять права';
  return html`<button type="button" class="icon-btn" data-act="remove" title="${label}" ${named(label)}>${icon('close', 20)}</button>`;
}

/** The page with the owner and the administrators. */
export function adminsPage(managed: Managed, onChange: () => unknown): void {
  const { id } = managed;
  const body = h(html`<div class="page-body"></div>`);
  const { signal } = page({ title: 'Администраторы', body, chat: id });
  const list = remoteList<ChatMember>(body, {
    load: () => adminsOf(id, signal),
    head: ({ length }) => html`
      <p class="note manage-about">Администраторы помогают управлять ${kindName(managed.chat).by}: публикуют, удаляют сообщения и ограничивают участников.</p>
      ${mayAppoint(managed.chat) && html`<div class="list">${row('add', 'Добавить администратора', { icon: 'addUser', tint: 'orange' })}</div>`}
      <h2 class="section"><span>Администраторы</span><span>${length}</span></h2>`,
    row: (member) =>
      userItem(member, {
        size: 42,
        sub: rankOf(member),
        buttons: (named) => removeButton(managed.chat, member, named),
      }),
    empty: emptyState('admin', 'Никого не найдено'),
    acts: { open, remove },
    signal,
  });
  const changed = () => {
    void list.reload();
    onChange();
  };

  // `open` and `remove` are function declarations, so the list above can take them before this
  // point. `changed` is a const, but they read it only on a tap, when it has long been set.
  function open(member: ChatMember): unknown {
    const { chat } = managed;
    if (member.role === 'owner') return isMe(member) ? ownerTitle(chat, member, changed) : openUser(member.id);
    // Bots are dealt with before the owner's case below, so an administrator who may appoint
    // others can configure them too. Without that right a bot opens like any other user.
    if (member.is_bot && mayAppoint(chat)) return configureBot(chat, member, changed);
    return chat.role === 'owner' ? adminEditor(chat, member, changed) : openUser(member.id);
  }
  async function remove(member: ChatMember): Promise<void> {
    const { id: userId, name } = member;
    // Resigning and removing somebody are the same request, and only the question differs: whoever
    // resigns is warned that just the owner can appoint them again.
    const sure = isMe(member)
      ? confirmDlg('Сложить права администратора?', 'Снова назначить вас сможет владелец.', 'Сложить', true)
      : confirmDlg('Снять права администратора?', name, 'Снять', true);
    if (!(await sure)) return;
    // If this fails, `changed` isn't reached and the list stays as it was.
    await api.post(`/api/chats/${id}/admins/${userId}`, { admin: false });
    changed();
  }
  const add = async () => {
    // Present administrators are left out of the choice. Picking somebody changes nothing yet: the
    // request is left to the editor, which gets `changed` for afterwards.
    const member = await pickMember(managed.chat, { title: 'Новый администратор', fits: (one) => !isAdmin(one) });
    if (member) await adminEditor(managed.chat, member, changed);
  };
  onActs(body, { add });
}
