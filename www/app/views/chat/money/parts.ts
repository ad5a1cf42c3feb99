import type { Message } from '#common/types';
import { type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import type { Frame } from '../bubbles/frame';
import { metaHtml } from '../bubbles/meta';
import './money.css';

/** The end of a bubble about money: the caption without markup, or the meta line alone. */
export function plainEnding({ view, message, own }: Frame): Html {
  const meta = metaHtml(view, message, own);
  return message.text ? html`<div class="m-text">${message.text}${meta}</div>` : meta;
}

export const mark = (name: IconName): Html => html`<span class="money-mark">${icon(name, 22)}</span>`;

/** The final state of an offer. */
export const stateHtml = (label: string, done = false): Html =>
  html`<span class="money-state ${done && 'ok'}">${done && icon('check', 18)}${label}</span>`;

/** The sender's name as part of a sentence. */
export const senderOf = ({ sender }: Message): string => sender?.name || 'Собеседник';
