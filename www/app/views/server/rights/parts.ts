import { type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import './rights.css';

/** What a page of rights is about, above everything on it. */
export const pageIntro = (name: IconName, title: string, text: string): Html => html`
  <div class="rights-intro"><span class="tile orange">${icon(name as 'users', 20)}</span><div><b>${title}</b><p>${text}</p></div></div>`;

/** The button that saves a long page is always in sight. */
export const saveFoot = html`<div class="rights-foot"><button type="button" class="btn primary wide" data-act="save">Сохранить</button></div>`;
