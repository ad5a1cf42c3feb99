import type { Chat } from '#common/types';
import { isDesk, stack } from '#kit/pages';
import { switchTab } from '#kit/shell';
import { ForumView } from './view';

/** The open list of topics. There is never more than one. */
let current: ForumView | null = null;

/** Opens the topics of a group, with `jumpTo` also the topic of that message. */
export function openForum(chat: Chat, { jumpTo }: { jumpTo?: number } = {}): void {
  const side = isDesk();
  if (side && document.documentElement.dataset.tab !== 'chats') switchTab('chats');
  const open = current?.signal.aborted ? null : current;
  const inPlace = open?.chat.id === chat.id && open.side === side;
  // If other pages lie above the list, they may hold unsaved work: they stay, and a new list opens above them.
  if (inPlace && (side || jumpTo || open.el === stack.at(-1)?.el)) void open.list.reload();
  else {
    open?.entry.close(true);
    current = new ForumView(chat, side, !jumpTo);
  }
  if (jumpTo) void current!.jumpToMessage(jumpTo);
}
