import { state } from '#core/state';
import { avatar } from '#kit/avatar';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import './posts.css';

/** The way into the composer, with the user's own face. */
export const writeCard = (act: string): Html => html`
  <button type="button" class="write-card" data-act="${act}"><span>${avatar(state.me ?? {}, 40)}</span><span class="grow">Что у вас нового?</span>${icon('image')}</button>`;
