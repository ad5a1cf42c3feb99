import type { Chat } from '#common/types';
import { isAdmin } from '#components/members';
import { state } from '#core/state';

/** The open page about a chat, for its parts. */
export interface About {
  id: number;
  /** Always the latest record. */
  readonly chat: Chat;
  /** Whether the user was the owner or an administrator when the page opened. */
  moderates: boolean;
  signal: AbortSignal;
}

/** Only groups and channels have members, a description and a link. */
export const isCommunity = ({ type }: Pick<Chat, 'type'>): boolean => type === 'group' || type === 'channel';

/** Whether the page lists the members. */
export const showsMembers = (chat: Chat): boolean => !!chat.member && (chat.type === 'group' || (chat.type === 'channel' && isAdmin(chat)));

export const aboutOf = (fetched: Chat, signal: AbortSignal): About => ({
  id: fetched.id,
  get chat() {
    return state.chats.get(fetched.id) ?? fetched;
  },
  moderates: isAdmin(fetched),
  signal,
});
