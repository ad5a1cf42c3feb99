/*
 * Gives a member a role, or takes it away, through a sheet of choices. The roles are fetched
 * first, and the choice is sent as a wish for that member. If a role has to be created, the editor
 * opens and the choice starts again with a fresh list.
 */
import type { Chat, ChatMember } from '#common/types';
import { api } from '#core/api';
import { wish } from '#core/wishes';
import { showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { givenBy, rolesFor } from './catalogue';
import { roleEditor } from './editor';

const WHAT_FOR = 'Создайте роль — например «Модератор» или «Ветеран» — и выдавайте её участникам. Роль действует только в этой группе.';

/**
 * Strings can't clash with the numeric ids of roles, and null stays free for a sheet closed
 * without a choice.
 */
const NONE = 'none';
const NEW = 'new';

export async function pickRole(chat: Chat, member: ChatMember, onDone = () => {}): Promise<void> {
  const catalogue = await rolesFor(chat);
  if (!catalogue) return;
  // `onDone` is passed on, not called, because creating a role doesn't yet change the member.
  const create = () => roleEditor(chat, catalogue, null, () => void pickRole(chat, member, onDone));
  const { roles } = catalogue;
  if (!roles.length) {
    if (await confirmDlg('Ролей пока нет', WHAT_FOR, 'Создать роль')) create();
    return;
  }
  const held = member.role_id;
  const picked = await actionSheet<number | typeof NONE | typeof NEW>(
    [
      ...roles.map((role) => ({
        label: `${role.name}${role.id === held ? ' ✓' : ''}`,
        sub: givenBy(role, catalogue).join(', ') || 'Только значок',
        icon: 'star' as const,
        value: role.id,
      })),
      !!held && { label: 'Снять роль', icon: 'close', value: NONE, danger: true },
      { label: 'Новая роль…', icon: 'plus', value: NEW },
    ],
    `Роль для ${member.name}`,
  );
  if (picked === NEW) return create();
  if (picked === null) return;
  // The service takes null as having no role.
  const role_id = picked === NONE ? null : picked;
  try {
    const done = await wish<number | null | undefined, unknown>(`role ${chat.id} ${member.id}`, {
      // Unknown, since somebody else may have changed the role after the list was drawn.
      from: undefined,
      to: role_id,
      send: () => api.post(`/api/chats/${chat.id}/members/${member.id}/role`, { role_id }),
    });
    // Without a result there is neither a toast nor a call of `onDone`.
    if (!done) return;
    toast(role_id ? 'Роль выдана' : 'Роль снята');
    onDone();
  } catch (error) {
    showError(error);
  }
}
