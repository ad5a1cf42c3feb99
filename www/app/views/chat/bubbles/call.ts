/*
 * Draws a call as a card with its label and, if it had one, its duration.
 */
import { dur } from '#common/format';
import { callLabel } from '#core/messages/preview';
import { isMe } from '#core/state';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { type Body, ending } from './frame';

const UNHELD = ['missed', 'declined', 'cancelled', 'busy'];

export const call: Body<'call'> = (frame) => {
  const { view, message } = frame;
  const { status = '', video, duration } = message.media ?? {};
  // Only the other side's unanswered calls count as missed; the user's own declined or busy calls
  // look ordinary.
  const missed = UNHELD.includes(status) && !isMe(message.sender);
  const card = html`<span class="m-play">${icon(video ? 'video' : 'phone', 20)}</span><span class="grow"><span class="name">${callLabel(message)}</span>${
    !!duration && dur(duration)
  }</span>`;
  const cls = missed ? 'm-card missed' : 'm-card';
  // The card is a button for calling only where the view has a peer.
  return {
    content: html`${
      view.peer ? html`<button class="${cls}" data-act="call">${card}</button>` : html`<div class="${cls}">${card}</div>`
    }${ending(frame)}`,
  };
};
