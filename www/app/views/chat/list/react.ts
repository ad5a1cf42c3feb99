/*
 * Switches the user's reaction to a message on or off. The wanted set is worked out from the last
 * wish or, without one, from the loaded record, and `choose` gets it together with the ways to
 * send and to show it. Reactions in the service's answer go into the loaded messages.
 */
import { mostOf } from '#common/limits';
import type { Message, Reaction } from '#common/types';
import { api } from '#core/api';
import { after } from '#core/async';
import { choose, tapped } from '#core/chosen';
import { findMessage, takeAnswer } from '#core/messages/loaded';
import { state } from '#core/state';
import { wished } from '#core/wishes';
import { showError } from '#kit/actions';
import { animEmoji } from '#kit/emoji';
import { $, h, html } from '#kit/html';
import { haptic } from '#kit/touch';
import type { ChatView } from '../view';
import { redraw } from './draw';
import { ownReactions, reactionsOf } from './wished';

/**
 * Rectangles are in pixels on screen, while `left` and `top` count in layout pixels, so a scaled
 * page needs the ratio. With a page 400 wide shown at 200, the ratio is 0.5: a bubble centre 100
 * from the page's edge becomes 200, and `left` is 150.
 */
function fly(view: ChatView, id: number, emoji: string): void {
  const bubble = view.row(id) && $('.bubble', view.row(id)!);
  if (!bubble) return;
  const size = 100;
  const [page, box] = [view.el.getBoundingClientRect(), bubble.getBoundingClientRect()];
  const ratio = page.width / view.el.offsetWidth;
  const left = (box.left + box.width / 2 - page.left) / ratio - size / 2;
  const top = (box.top + box.height / 2 - page.top) / ratio - size / 2;
  const burst = h(html`<div class="m-burst" style="left:${left}px;top:${top}px">${animEmoji(emoji, size)}</div>`);
  view.el.append(burst);
  after(1400, () => burst.remove());
}

/** Adds a reaction or removes it. With `burst`, the emoji also flies up from the bubble. */
export async function react(view: ChatView, { id }: Message, emoji: string, burst = false): Promise<void> {
  // Only the id of the passed message is used, since the loaded record may be newer than the drawn
  // one. A message still being sent has no id and can't take reactions.
  const known = id ? findMessage(view.id, id) : undefined;
  if (!id || !known || !view.chat.member || !state.me) return;
  haptic(12);
  if (burst) fly(view, id, emoji);

  const from = ownReactions(known);
  const to = tapped(wished(reactionsOf(id), from), emoji, mostOf('reactions', state.me.premium));
  const send = async (on: string[], off: string[]) => {
    const answer = await api.post<{ reactions?: Reaction[] }>(`/api/messages/${id}/react`, { on, off });
    if (answer.reactions) takeAnswer(view.id, id, answer, 'reactions');
  };
  await choose(reactionsOf(id), { from, to, send, show: () => redraw(view, id) }).catch(showError);
}
