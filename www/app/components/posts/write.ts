import { bus } from '#core/bus';
import { state } from '#core/state';
import { avatar } from '#kit/avatar';
import { $, fill, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import './posts.css';

/** The card that opens the composer. `keepFace` adds the user's picture. */
export const writeCard = (act: string): Html => html`
  <button type="button" class="write-card" data-act="${act}"><span></span><span class="grow">Что у вас нового?</span>${icon('image')}</button>`;

/** Shows the user's picture in the card, and keeps it up to date. */
export function keepFace(root: HTMLElement, signal?: AbortSignal): void {
  const draw = () => fill($('.write-card > span', root)!, avatar(state.me ?? {}, 40));
  draw();
  bus.on('me:changed', draw, { signal });
}
