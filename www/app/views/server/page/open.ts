import type { Chat } from '#common/types';
import { isDesk, stack, stillWanted } from '#kit/pages';
import { switchTab } from '#kit/shell';
import { openMessage } from '../channels/enter';
import type { OpenServer } from '../screens';
import { ServerView } from './view';

/** The page of a server that is open. There is never more than one. */
let current: ServerView | null = null;

/** Shows a server. On a wide window, the channel that was read last opens beside it. */
export function openServer(chat: Chat, { autoOpen = true, stays, jumpTo }: OpenServer = {}): ServerView {
  const side = isDesk();
  if (side && document.documentElement.dataset.tab !== 'chats') switchTab('chats');
  const open = current?.signal.aborted ? null : current;
  const inPlace = open?.chat.id === chat.id && open.side === side;
  // A page beneath others comes up anew: the others may hold work, and stay.
  const server = inPlace && (side || stays || jumpTo || open.el === stack.at(-1)?.el) ? open : new ServerView(chat, side, open);
  current = server;
  if (jumpTo) void openMessage(server, jumpTo);
  else {
    if (server !== open && side && autoOpen) server.mayOpen = stillWanted();
    void server.reload();
  }
  return server;
}
