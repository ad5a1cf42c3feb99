import { mostOf } from '#common/limits';
import type { Message, Reaction } from '#common/types';
import { api } from '#core/api';
import { after } from '#core/async';
import { editMessage, findMessage } from '#core/messages/loaded';
import { state } from '#core/state';
import { tapped, turnOver, wish, wished } from '#core/wishes';
import { showError } from '#kit/actions';
import { animEmoji } from '#kit/emoji';
import { $, h, html } from '#kit/html';
import { haptic } from '#kit/touch';
import type { ChatView } from '../view';
import { redraw } from './draw';
import { ownReactions, reactionsOf } from './wished';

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

/** Gives a reaction, or takes it back. With `burst` it also flies up from the bubble. */
export async function react(view: ChatView, { id }: Message, emoji: string, burst = false): Promise<void> {
  let known = id ? findMessage(view.id, id) : undefined;
  if (!id || !known || !view.chat.member || !state.me) return;
  haptic(12);
  if (burst) fly(view, id, emoji);

  const own = () => ownReactions((known = findMessage(view.id, id) ?? (known as Message)));
  const from = own();
  const to = tapped(wished(reactionsOf(id), from), emoji, mostOf('reactions', state.me.premium));
  const ask = async (one: string) => {
    const { reactions } = await api.post<{ reactions?: Reaction[] }>(`/api/messages/${id}/react`, { emoji: one });
    // A frame may have brought newer reactions than this answer. Then the answer isn't taken.
    if (!reactions || own().includes(one) === to.includes(one)) return;
    known = { ...(known as Message), reactions };
    editMessage(view.id, id, (message) => ({ ...message, reactions }));
  };
  const send = () => turnOver(own, to, ask);
  await wish(reactionsOf(id), { from, to, send, show: () => redraw(view, id) }).catch(showError);
}
