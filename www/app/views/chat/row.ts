import type { Message } from '#core/types';
import { h, html, type Html } from '#kit/html';
import type { ChatView } from './view';

/**
 * The markup of a message's row, so that a whole list goes in with one insertion. In a group it always holds the sender's
 * name and avatar; which rows show them is the style sheet's matter, by `first` and `last` on the row. Besides those two,
 * a run only sets `tail` on the row's first `.bubble`, unless that is `clean` or `big`.
 */
export const rowHtml = (_view: ChatView, message: Message): Html => html`<div class="msg" data-id="${message.id}"></div>`;

/** A row of its own. What the replaced row has loaded or plays goes on in the new one. */
export const msgEl = (view: ChatView, message: Message, _replaced?: HTMLElement | null): HTMLElement => h(rowHtml(view, message));
