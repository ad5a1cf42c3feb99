import { type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import './rights.css';

/** The introduction of a page about rights. */
export const pageIntro = (name: IconName, title: string, text: string): Html => html`
  <div class="rights-intro"><span class="tile orange">${icon(name as 'users', 20)}</span><div><b>${title}</b><p>${text}</p></div></div>`;

/** The save button, always in sight on these long pages. */
export const saveFoot = html`<div class="rights-foot"><button type="button" class="btn primary wide" data-act="save">Сохранить</button></div>`;
