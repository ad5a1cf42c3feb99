import { type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import type { Tint } from '#kit/rows';
import './hero.css';

/** The top of a page: a large icon over a sentence about the page. */
export const hero = (name: IconName, tint: Tint, text: string | Html, title = ''): Html =>
  html`<div class="hero"><span class="tile ${tint}">${icon(name, 36)}</span>${title && html`<h2>${title}</h2>`}<p>${text}</p></div>`;
