import type { Chat } from '#common/types';
import { isAdmin } from '#components/members';
import { state } from '#core/state';

/** The open page about a chat, for its parts. */
export interface About {
  id: number;
  /** The record as it is by now. */
  readonly chat: Chat;
  /** Whether the user was its owner or an administrator when the page opened. */
  moderates: boolean;
  /** Fires when the page closes. */
  signal: AbortSignal;
}

/** A group or channel: others have nothing to tell but their name and what was shared. */
export const isCommunity = ({ type }: Pick<Chat, 'type'>): boolean => type === 'group' || type === 'channel';

/** Whether the user may see who is there. */
export const showsMembers = (chat: Chat): boolean => !!chat.member && (chat.type === 'group' || (chat.type === 'channel' && isAdmin(chat)));

export const aboutOf = (fetched: Chat, signal: AbortSignal): About => ({
  id: fetched.id,
  get chat() {
    return state.chats.get(fetched.id) ?? fetched;
  },
  moderates: isAdmin(fetched),
  signal,
});
