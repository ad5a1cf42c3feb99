import { api } from '#core/api';
import { after, latest } from '#core/async';
import { bus } from '#core/bus';
import { findMessage, putMessage } from '#core/loaded';
import { state } from '#core/state';
import type { Message, Reaction } from '#core/types';
import { showError } from '#kit/actions';
import { animEmoji } from '#kit/emoji';
import { $, h, html } from '#kit/html';
import { haptic } from '#kit/touch';
import { updateRow } from '../list/draw';
import type { ChatView } from '../view';

/** The list after the user's own reaction was added or taken back. */
export function toggled(reactions: readonly Reaction[], emoji: string, me: number): Reaction[] {
  const given = reactions.find((reaction) => reaction.emoji === emoji);
  if (!given) return [...reactions, { emoji, users: [me] }];
  const users = given.users.includes(me) ? given.users.filter((id) => id !== me) : [...given.users, me];
  return reactions.map((reaction) => (reaction === given ? { emoji, users } : reaction)).filter((reaction) => reaction.users.length);
}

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

/** Messages with toggles on their way: the newest one decides what may be drawn, and `sure` is what the service last said. */
const turns = new Map<number, { begin: ReturnType<typeof latest>; sure: Reaction[] }>();

bus.on('msg:reactions', ({ id, reactions }) => {
  const turn = turns.get(id);
  if (turn) turn.sure = reactions;
});

/** Gives a reaction, or takes it back. With `burst` it also flies up from the bubble. */
export async function react(view: ChatView, message: Message, emoji: string, burst = false): Promise<void> {
  const { id } = message;
  if (!id || !view.chat.member || !state.me) return;
  haptic(12);
  if (burst) fly(view, id, emoji);

  const me = state.me.id;
  const put = (reactions: Reaction[]) => {
    const known = findMessage(view.id, id);
    // It may have been deleted meanwhile, and its row is leaving.
    if (!known) return;
    const now = { ...known, reactions };
    putMessage(now);
    updateRow(view, now);
  };
  const before = (findMessage(view.id, id) ?? message).reactions ?? [];
  const turn = turns.get(id) ?? { begin: latest(), sure: before };
  turns.set(id, turn);
  const current = turn.begin();
  put(toggled(before, emoji, me));
  try {
    const { reactions } = await api.post<{ reactions?: Reaction[] }>(`/api/messages/${id}/react`, { emoji });
    turn.sure = reactions ?? toggled(turn.sure, emoji, me);
  } catch (error) {
    showError(error);
  }
  if (!current()) return;
  turns.delete(id);
  put(turn.sure);
}
