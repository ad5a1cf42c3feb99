import { userStatus } from '#core/chats';
import { lastSeen } from '#core/format';
import type { User } from '#core/types';
import { avatar } from './avatar';
import { type Html, html, trusted } from './html';
import { vb } from './names';

export interface UserItemOptions {
  /** The second line; what the user is doing when left out. */
  sub?: string | Html;
  /** A check mark or buttons at the end. */
  end?: Html | null | false;
  cls?: string;
}

/** The row of a person. It carries the user's id in `data-id`; the list around it listens. */
export function userItem(record: User, { sub, end, cls = '' }: UserItemOptions = {}): Html {
  const user = userStatus(record);
  const online = !!user.online && !user.is_bot;
  return html`<button class="item ${cls}" data-id="${user.id}">
    ${avatar(user, 48, { online })}
    <span class="grow"><span class="name">${user.name}${vb(user)}</span><small class="${online && 'online'}">${sub ?? lastSeen(user)}</small></span>
    ${end}
  </button>`;
}

/** Grey rows in the place of a list that still loads. */
export const skeletonList = (n = 6): Html =>
  trusted(
    '<div class="item sk-row"><span class="sk"></span><span class="grow"><span class="sk"></span><span class="sk"></span></span></div>'.repeat(
      n,
    ),
  );
