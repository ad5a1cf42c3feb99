import type { User } from '#common/types';
import { avatar } from '#kit/avatar';
import { type Html, html } from '#kit/html';

/** Up to three avatars, with the first in the middle. */
export const faces = ([first, second, third]: readonly User[]): Html | false =>
  !!first && html`<div class="known-faces">${second && avatar(second, 56)}${avatar(first, 72)}${third && avatar(third, 56)}</div>`;
