import type { Chat, ChatMember } from '#common/types';
import { colour, type Html, html } from '#kit/html';

/** The tag with a member's role, in its colour. */
export function roleTag({ roles }: Pick<Chat, 'roles'>, { role_id }: ChatMember): Html | null {
  const role = roles?.find(({ id }) => id === role_id);
  return role ? html`<span class="tag" style="--c:${colour(role.color) ?? 'var(--text2)'}">${role.name}</span>` : null;
}

/** The tag of an owner or administrator. */
export const rankTag = ({ role, admin_title }: ChatMember): Html | null =>
  role === 'owner' || role === 'admin' ? html`<span class="tag">${admin_title || (role === 'owner' ? 'владелец' : 'админ')}</span>` : null;
