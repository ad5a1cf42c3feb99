import type { Chat, ChatMember } from '#common/types';
import { colour, type Html, html } from '#kit/html';

/** The role that a member has in a chat, in the colour of the role. */
export function roleTag({ roles }: Pick<Chat, 'roles'>, { role_id }: ChatMember): Html | null {
  const role = roles?.find(({ id }) => id === role_id);
  return role ? html`<span class="tag" style="--c:${colour(role.color) ?? 'var(--text2)'}">${role.name}</span>` : null;
}

/** What an owner or administrator is called; nothing for others. */
export const rankTag = ({ role, admin_title }: ChatMember): Html | null =>
  role === 'owner' || role === 'admin' ? html`<span class="tag">${admin_title || (role === 'owner' ? 'владелец' : 'админ')}</span>` : null;
