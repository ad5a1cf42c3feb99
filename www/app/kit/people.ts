import { lastSeen } from '#core/format';
import { userStatus } from '#core/presence';
import type { User } from '#core/types';
import { avatar } from './avatar';
import { type Html, html } from './html';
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
    <span class="grow"><span class="line"><span class="name">${user.name}</span>${vb(user)}</span><small class="${online && 'online'}">${sub ?? lastSeen(user)}</small></span>
    ${end}
  </button>`;
}

/** Somebody writes. */
export const typingDots = html`<span class="dots"><i></i><i></i><i></i></span>`;

const SKELETON = html`<div class="item">
  <span class="sk" style="width:54px;height:54px;border-radius:50%"></span>
  <span class="grow" style="gap:8px"><span class="sk" style="width:45%;height:14px"></span><span class="sk" style="width:75%;height:12px"></span></span>
</div>`;

/** Grey rows in the place of a list that still loads. */
export const skeletonList = (n = 6): Html => html`${Array(n).fill(SKELETON)}`;
