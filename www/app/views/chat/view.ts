import type { Chat, Message, Topic, User } from '#common/types';
import { latest } from '#core/async';
import { showChat } from '#core/chats/chats';
import { pinnedIn } from '#core/chats/setinchat';
import { findMessage } from '#core/messages/loaded';
import { userStatus } from '#core/people/presence';
import { state } from '#core/state';
import { $ } from '#kit/html';
import { type PageEntry, stack } from '#kit/pages';
import { Writing } from './composer/writing';
import { DrawnRows } from './list/drawn';
import type { Loading } from './list/load';
import { ReadingPlace } from './list/place';
import { Reading } from './list/reading';
import { UnreadMark } from './list/unread';
import { Selection } from './menu/selection';
import { shownOf } from './secret/shown';

/** The open page of each chat; the newest one when a chat has two. */
export const openPages = new Map<number, ChatView>();

/**
 * One open conversation: a chat, or one topic of a forum. It owns the page. The regions (head, list, composer …) are
 * modules whose functions take the view. State that several regions change has a class of its own: `place`, `writing`,
 * `selection`.
 */
export class ChatView {
  readonly id: number;
  topic: Topic | null = null;
  /** Undefined outside forums, 0 in the general topic. */
  topicId: number | undefined;
  /** Tells a late answer about the topic from the newest one. */
  readonly beginTopic = latest();
  /** The message to scroll to, until the jump is done. */
  jumpToId: number | null = null;

  /** The page, its message list and the area that scrolls; set when the page is built. */
  el!: HTMLElement;
  list!: HTMLElement;
  scroller!: HTMLElement;
  entry!: PageEntry;

  /** The first load from the service has succeeded. */
  loaded = false;
  readonly loading: Loading = {};
  readonly drawn = new DrawnRows();
  readonly place = new ReadingPlace(this);
  readonly reading = new Reading(this);
  unread: UnreadMark;
  /** Set while a folder of saved messages covers the conversation: closes the folder and returns the view of the whole one. */
  whole: (() => ChatView) | null = null;

  /** The draft, the reply, the edit and the files that are not sent yet. */
  readonly writing = new Writing();
  /** Null where the user may not write. */
  ta: HTMLTextAreaElement | null = null;
  readonly selection = new Selection();
  /** How many chosen conversations are loading right now to replace this one on screen. */
  private givesWay = 0;

  constructor(public chat: Chat) {
    this.id = chat.id;
    this.unread = new UnreadMark(chat);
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
    const { member, my_perms } = this.chat;
    // Some administrators of a channel have no right to post: they only correct posts or manage subscribers.
    return !!member && (!this.isChannel || !!(my_perms?.send_messages ?? this.isAdmin));
  }

  /** Whether the user may edit the posts of others here. */
  get canCorrect(): boolean {
    return this.isChannel && !!this.chat.my_rights?.edit_messages;
  }

  /** The pinned message that the bar above the conversation shows. */
  get pinned(): Message | null | undefined {
    return pinnedIn(this.chat, this.topicId);
  }

  get canPin(): boolean {
    // A topic that was opened by its id has no record yet.
    return this.topic?.can_pin ?? (this.chat.type === 'private' || !!this.chat.my_perms?.pin_messages);
  }

  /** Messages here are encrypted on the device; nothing may go out in clear text. */
  get isSecret(): boolean {
    return this.chat.type === 'secret' || !!this.chat.secret;
  }

  /** A private chat with a human being, not a bot. */
  get withPerson(): boolean {
    return this.chat.type === 'private' && !this.chat.saved && !!this.chat.peer && !this.chat.peer.is_bot;
  }

  get topicClosed(): boolean {
    return !!this.topic && !this.isAdmin && (!!this.topic.closed || this.topic.can_send === false);
  }

  get peer(): User | null {
    return userStatus(this.chat.peer) ?? null;
  }

  /** Whether no other page covers this conversation. */
  get onTop(): boolean {
    return stack.at(-1) === this.entry;
  }

  /** Whether the user is reading here: no other page covers the conversation, and no other conversation is about to replace it. */
  get isOpen(): boolean {
    return this.onTop && !this.givesWay;
  }

  /**
   * Another conversation was chosen and is loading. Until the returned function is called, messages that arrive here
   * count as unread, and the text field doesn't take the focus.
   */
  giveWay(): () => void {
    this.reading.leave();
    this.givesWay++;
    showChat(null);
    return () => {
      this.givesWay--;
      if (!this.isOpen) return;
      showChat(this.id);
      this.reading.mark();
    };
  }

  $<E extends HTMLElement = HTMLElement>(selector: string): E | null {
    return $<E>(selector, this.el);
  }

  row(id: number): HTMLElement | null {
    return $(`:scope > [data-id="${id}"]`, this.list);
  }

  pendingRow(temp: number): HTMLElement | null {
    return $(`:scope > [data-temp="${temp}"]`, this.list);
  }

  /** A loaded message with the user's unconfirmed changes, as the list shows it. */
  message(id: number): Message | undefined {
    const found = findMessage(this.id, id);
    return found && shownOf(this, found);
  }

  /** The message of the row that contains an element. */
  messageOf(element: Element): Message | undefined {
    const row = element.closest<HTMLElement>('[data-id], [data-temp]');
    if (row?.dataset.id) return this.message(Number(row.dataset.id));
    return state.msgs.get(this.id)?.find((message) => message.temp === Number(row?.dataset.temp));
  }
}
