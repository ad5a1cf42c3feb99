import { $, Html, h, html } from '#kit/html';
import { redraw } from '#kit/redraw';
import { remote } from '#kit/remote';
import type { Tab } from './tab';

interface Options<A> {
  title?: string | Html;
  load(): Promise<A>;
  /** Draws the answer, and updates the part when it comes again. Fields that are being filled in keep their text. */
  draw(answer: A): unknown;
}

export interface Block {
  el: HTMLElement;
  /** The element that `draw` fills. */
  body: HTMLElement;
  reload(): Promise<void>;
}

/** A part of a tab with its own request. If that fails, only this part shows an error with "Повторить". */
export function block<A>({ signal }: Pick<Tab, 'signal'>, { title, load, draw }: Options<A>): Block {
  const el = h(html`<section class="adm-block">${title && html`<h2 class="section">${title}</h2>`}<div class="adm-box"></div></section>`);
  const body = $('.adm-box', el)!;
  const { reload } = remote<A>(body, {
    load,
    draw(answer) {
      const content = draw(answer);
      if (content instanceof Html) redraw(body, content);
    },
    waits: html`<span class="spin"></span>`,
    signal,
  });
  return { el, body, reload: () => reload() };
}
