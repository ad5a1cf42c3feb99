import type { Chat } from '#common/types';
import { isDesk, stack, stillWanted } from '#kit/pages';
import { switchTab } from '#kit/shell';
import { openMessage } from '../channels/enter';
import type { OpenServer } from '../screens';
import { ServerView } from './view';

/** The open server page. There is never more than one. */
let current: ServerView | null = null;

/** Opens a server. In a wide window, the last read channel opens beside it. */
export function openServer(chat: Chat, { autoOpen = true, stays, jumpTo }: OpenServer = {}): ServerView {
  const side = isDesk();
  if (side && document.documentElement.dataset.tab !== 'chats') switchTab('chats');
  const open = current?.signal.aborted ? null : current;
  const inPlace = open?.chat.id === chat.id && open.side === side;
  // If other pages lie above the server's page, they may hold unsaved work: they stay, and a new page opens above them.
  const server = inPlace && (side || stays || jumpTo || open.el === stack.at(-1)?.el) ? open : new ServerView(chat, side, open);
  current = server;
  if (jumpTo) void openMessage(server, jumpTo);
  else {
    if (server !== open && side && autoOpen) server.mayOpen = stillWanted();
    void server.reload();
  }
  return server;
}
