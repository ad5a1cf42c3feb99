import { type Html, html } from '#kit/html';
import './paylook.css';

/** The top of a page that sells something. */
export const payHero = (mark: Html, title: string, text: string | Html, cls = ''): Html =>
  html`<div class="pay-hero ${cls}">${mark}<h2>${title}</h2><p>${text}</p></div>`;

/** The foot of such a page, with the button to buy. */
export const payFoot = (act: string, label: string | Html): Html =>
  html`<footer class="pay-foot"><button type="button" class="btn primary wide" data-act="${act}">${label}</button></footer>`;

/** A heading with a figure at its end. */
export const paySection = (title: string, figure?: string | false): Html =>
  html`<h2 class="section pay-section">${title}${figure && html`<small>${figure}</small>`}</h2>`;
