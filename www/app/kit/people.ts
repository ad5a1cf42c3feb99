import { lastSeen } from '#common/people/lastseen';
import type { User } from '#common/types';
import { userStatus } from '#core/people/presence';
import { avatar } from './avatar';
import { type Html, html } from './html';
import { vb } from './names';
import { type Named, namedFor } from './rows';

export interface UserItemOptions {
  /** The second line. By default, the user's presence. */
  sub?: string | Html;
  /** Follows the name: a role, a tag. */
  tag?: Html | null | false;
  end?: Html | null | false;
  /** Buttons at the end, each with `data-act`. */
  buttons?(named: Named): Html | null;
  /** For lists in which several can be chosen. */
  checked?: boolean;
  size?: number;
  cls?: string;
}

/** The row of a person, with their id in `data-id`. */
export function userItem(record: User, options: UserItemOptions = {}): Html {
  const { sub, tag, end, buttons, checked, size = 48, cls = '' } = options;
  const user = userStatus(record);
  const online = !!user.online && !user.is_bot;
  const who = html`
    ${avatar(user, size, { online })}
    <span class="grow">
      <span class="line"><span class="name">${user.name}</span>${vb(user)}${tag}</span>
      <small class="${online && sub === undefined && 'online'}">${sub ?? lastSeen(user)}</small>
    </span>
    ${end}${checked !== undefined && html`<span class="check"></span>`}`;
  const state = checked !== undefined && html`role="checkbox" aria-checked="${checked}"`;
  const own = buttons?.(namedFor(user.name));
  if (!own) return html`<button type="button" class="item ${cls}" data-id="${user.id}" ${state}>${who}</button>`;
  return html`<div class="item ${cls}" data-id="${user.id}"><button type="button" class="item-main">${who}</button>${own}</div>`;
}

export const typingDots = html`<span class="dots"><i></i><i></i><i></i></span>`;
