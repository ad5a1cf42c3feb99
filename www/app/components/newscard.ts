/*
 * Builds the parts of a banner: `card` sets a picture beside a title and a text, and `badge` or
 * `face` can supply that picture, both at size 42.
 */
import type { Face } from '#common/types';
import { avatar } from '#kit/avatar';
import { type Html, html } from '#kit/html';

/** The content of a banner. */
export const card = (picture: Html, title: string, text: string): Html =>
  html`${picture}<span class="grow"><b class="name">${title}</b><small class="name">${text}</small></span>`;

export const badge = (emoji: string): Html => html`<span class="avatar g7" style="--sz:42px"><span class="av">${emoji}</span></span>`;

export const face = (who: Face): Html => avatar(who, 42);
