import type { Chat } from '#common/types';
import { compareChats } from '#core/chats/order';
import { state } from '#core/state';

/** With more changed chats than this, sorting all of them is faster. */
const FEW = 50;

/** The ids of the visible chats in their order. Given the order `before` and the `changed` chats, only these are sorted in. */
export function orderChats(shows: (chat: Chat) => boolean, before: readonly number[] = [], changed?: ReadonlySet<number>): number[] {
  if (!changed || changed.size > FEW) {
    return [...state.chats.values()]
      .filter(shows)
      .sort(compareChats)
      .map(({ id }) => id);
  }
  const ids = [...before];
  for (const id of changed) {
    const at = ids.indexOf(id);
    if (at >= 0) ids.splice(at, 1);
  }
  for (const id of changed) {
    const chat = state.chats.get(id);
    if (!chat || !shows(chat)) continue;
    let [low, high] = [0, ids.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      const other = state.chats.get(ids[middle]);
      if (other && compareChats(other, chat) < 0) low = middle + 1;
      else high = middle;
    }
    ids.splice(low, 0, id);
  }
  return ids;
}
