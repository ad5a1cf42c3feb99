/*
 * Draws the reactions of a message as toggle buttons, each with its emoji and the number of its
 * users. Those that include the signed-in user are marked as pressed.
 */
import type { Message, Reaction } from '#common/types';
import { state } from '#core/state';
import { type Html, html } from '#kit/html';

const isMine = ({ users }: Reaction): boolean => users.includes(state.me?.id ?? 0);

export function reactsHtml({ reactions }: Message): Html | null {
  // Without reactions there is no empty row either.
  if (!reactions?.length) return null;
  const button = (reaction: Reaction): Html =>
    html`<button class="react ${isMine(reaction) && 'on'}" data-act="react" data-emoji="${reaction.emoji}" aria-pressed="${isMine(reaction)}">${reaction.emoji} ${reaction.users.length}</button>`;
  return html`<div class="reacts">${reactions.map(button)}</div>`;
}
