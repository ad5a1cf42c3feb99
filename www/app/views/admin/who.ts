import { ago } from '#common/format';
import type { User } from '#common/types';
import { avatar } from '#kit/avatar';
import { type Html, html } from '#kit/html';
import { vb } from '#kit/names';

/** "1997-01-31" in the Russian format. */
export const writtenDay = (date: string): string => (/^\d{4}-\d\d-\d\d$/.test(date) ? date.split('-').reverse().join('.') : date);

/** The author and time of a request. Deleted accounts have no name. `end` stands at the other side. */
export const asker = (user: User | undefined, created_at: number, end?: Html, badges = true): Html => html`
  <div class="item">
    ${user && avatar(user, 40)}
    <span class="grow">
      <span class="line"><b class="name">${user ? user.name : 'Удалён'}</b>${user && badges && vb({ verified: user.verified })}</span>
      <small class="name">${user && `@${user.username} · `}${ago(created_at)}</small>
    </span>
    ${end}
  </div>`;
