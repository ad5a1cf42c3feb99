import { isNews } from '#common/messages/content';
import type { Chat, Topic } from '#common/types';
import { isMe, state } from '#core/state';
import { type Html, html } from '#kit/html';
import type { ChatView } from '../view';

/** Where the unread messages began when the conversation opened. */
export class UnreadMark {
  /** The id of the first unread message; null until the message above it has loaded, since there may be more above. */
  id: number | null = null;
  /** Set when the keyboard focus has gone to the first unread message: it does so only once. */
  taken = false;
  private readonly readTo: number | null;

  constructor({ unread, last_read_id = 0 }: Chat | Topic) {
    this.readTo = unread ? last_read_id : null;
  }

  /** Looks for the first unread message among the loaded ones, and returns its id when it has just been found. */
  find({ id: chat }: ChatView): number | null {
    if (this.id || this.readTo === null) return null;
    const messages = state.msgs.get(chat) ?? [];
    const at = messages.findIndex((message) => (message.id ?? 0) > this.readTo! && !isMe(message.sender) && isNews(message));
    if (at > 0 || (!at && !state.hasMore.get(chat))) this.id = messages[at].id;
    return this.id;
  }
}

export const unreadLine = 'Непрочитанные сообщения';

export const unreadHtml = ({ unread }: ChatView, id: number | null): Html | false =>
  id !== null && id === unread.id && html`<div class="unread-line">${unreadLine}</div>`;

/** The row of the first unread message, only for the first call. */
export function takeUnread(view: ChatView): HTMLElement | undefined {
  const { unread } = view;
  if (unread.taken || !unread.id) return undefined;
  unread.taken = true;
  return view.row(unread.id) ?? undefined;
}
