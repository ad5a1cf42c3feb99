import type { Face } from '#common/types';
import { avatar } from '#kit/avatar';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import './facepick.css';

/** The content of the button, to be drawn again after a new picture was chosen. */
export const pickedFace = (face: Face): Html =>
  html`<span class="unseen">Сменить фото</span>${avatar({ ...face, avatar_video: null, frame: null }, 100)}<i>${icon('camera', 16)}</i>`;

/** The picture of a chat or bot in its form. A tap calls the act `avatar`. */
export const facePick = (face: Face): Html => html`<button type="button" class="face-pick" data-act="avatar">${pickedFace(face)}</button>`;
