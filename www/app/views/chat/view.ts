import { userStatus } from '#core/chats';
import { findMessage } from '#core/messages';
import { state } from '#core/state';
import type { Chat, Message, Topic, User } from '#core/types';
import { $ } from '#kit/html';
import type { PageEntry } from '#kit/pages';
import type { Attachment, TrayOptions } from './tray';

/** The open conversation page of each chat, the newest one where there are two. */
export const openPages = new Map<number, ChatView>();

/**
 * One open conversation: a chat, or one topic of a forum. It owns the page and what its regions share; each region
 * (head, list, composer …) is a module whose functions take the view.
 */
export class ChatView {
  readonly id: number;
  topic: Topic | null = null;
  /** Undefined outside topics, 0 in the general one. */
  topicId: number | undefined;
  /** The message to open at, until the jump is done. */
  jumpToId: number | null = null;

  /** The page, its message list and the area that scrolls; set when the page is built. */
  el!: HTMLElement;
  list!: HTMLElement;
  scroller!: HTMLElement;
  entry!: PageEntry;

  /** The first load from the service has succeeded. */
  loaded = false;
  /** Messages of others that came while the user read further up. */
  newBelow = 0;

  reply: Message | null = null;
  quote: string | null = null;
  editing: Message | null = null;
  /** The composer's text field, when the user may write. */
  ta: HTMLTextAreaElement | null = null;
  att: Attachment[] = [];
  attOpts: TrayOptions = {};
  /** The picked messages while the user selects some. */
  selecting: Set<number> | null = null;

  constructor(public chat: Chat) {
    this.id = chat.id;
  }

  /** Fires when the page closes: everything that the conversation starts takes it. */
  get signal(): AbortSignal {
    return this.entry.signal;
  }

  get isChannel(): boolean {
    return this.chat.type === 'channel';
  }

  get isAdmin(): boolean {
    return this.chat.role === 'owner' || this.chat.role === 'admin';
  }

  get canPost(): boolean {
    return !!this.chat.member && (!this.isChannel || this.isAdmin);
  }

  get canPin(): boolean {
    return this.chat.type === 'private' || this.isAdmin;
  }

  get topicClosed(): boolean {
    return !!this.topic && !this.isAdmin && (!!this.topic.closed || this.topic.can_send === false);
  }

  get peer(): User | null {
    return userStatus(this.chat.peer) ?? null;
  }

  /** Whether this conversation is the one on screen, and not one beneath another. */
  get onTop(): boolean {
    return state.openChat === this.id && openPages.get(this.id) === this;
  }

  /** Finds an element of this page. */
  $<E extends HTMLElement = HTMLElement>(selector: string): E | null {
    return $<E>(selector, this.el);
  }

  row(id: number): HTMLElement | null {
    return $(`:scope > [data-id="${id}"]`, this.list);
  }

  pendingRow(temp: number): HTMLElement | null {
    return $(`:scope > [data-temp="${temp}"]`, this.list);
  }

  /** The message that an element of the list belongs to. */
  messageOf(element: Element): Message | undefined {
    const row = element.closest<HTMLElement>('[data-id], [data-temp]');
    if (row?.dataset.id) return findMessage(this.id, Number(row.dataset.id));
    return state.msgs.get(this.id)?.find((message) => message.temp === Number(row?.dataset.temp));
  }
}
