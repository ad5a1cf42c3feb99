import { isNews } from '#common/messages/content';
import type { Chat, Topic } from '#common/types';
import { isMe, state } from '#core/state';
import { type Html, html } from '#kit/html';
import type { ChatView } from '../view';

/** Where the unread messages of a conversation began when it was opened. */
export class UnreadMark {
  /** The first of them. Nobody knows it before the one above it is loaded. */
  id: number | null = null;
  /** Whoever comes by the keyboard begins to read there, once. */
  taken = false;
  private readonly readTo: number | null;

  constructor({ unread, last_read_id = 0 }: Chat | Topic) {
    this.readTo = unread ? last_read_id : null;
  }

  /** Looks for it among the loaded messages. Answers its id when it has just been found. */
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

/** The row of the first unread message, for whoever hasn't been there yet. */
export function takeUnread(view: ChatView): HTMLElement | undefined {
  const { unread } = view;
  if (unread.taken || !unread.id) return undefined;
  unread.taken = true;
  return view.row(unread.id) ?? undefined;
}
