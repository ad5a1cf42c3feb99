import type { Chat } from '#common/types';
import { isDesk, stack } from '#kit/pages';
import { switchTab } from '#kit/shell';
import { ForumView } from './view';

/** The list of topics that is open. There is never more than one. */
let current: ForumView | null = null;

/** Shows the topics of a group, and the message that is asked for in the one that holds it. */
export function openForum(chat: Chat, { jumpTo }: { jumpTo?: number } = {}): void {
  const side = isDesk();
  if (side && document.documentElement.dataset.tab !== 'chats') switchTab('chats');
  const open = current?.signal.aborted ? null : current;
  const inPlace = open?.chat.id === chat.id && open.side === side;
  // A page beneath others comes up anew: the others may hold work, and stay.
  if (inPlace && (side || jumpTo || open.el === stack.at(-1)?.el)) void open.list.reload();
  else {
    open?.entry.close(true);
    current = new ForumView(chat, side, !jumpTo);
  }
  if (jumpTo) void current!.jumpToMessage(jumpTo);
}
