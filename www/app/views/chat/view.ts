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

/** The open conversation page of each chat, the newest one where there are two. */
export const openPages = new Map<number, ChatView>();

/**
 * One open conversation: a chat, or one topic of a forum. It owns the page; each region (head, list, composer …) is a
 * module whose functions take the view. What several of them change has an owner of its own, and changes through it.
 */
export class ChatView {
  readonly id: number;
  topic: Topic | null = null;
  /** Undefined outside topics, 0 in the general one. */
  topicId: number | undefined;
  /** Tells whether the open topic is still the one that was asked about. */
  readonly beginTopic = latest();
  /** The message to open at, until the jump is done. */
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
  /** While a part of the conversation stands in its place: leads back to the whole one, and gives it. */
  whole: (() => ChatView) | null = null;

  /** What the user is about to say here. */
  readonly writing = new Writing();
  /** The composer's text field, when the user may write. */
  ta: HTMLTextAreaElement | null = null;
  readonly selection = new Selection();
  /** So many others are on their way in its place. */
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
    // Some administrators of a channel only correct its posts, or look after its readers.
    return !!member && (!this.isChannel || !!(my_perms?.send_messages ?? this.isAdmin));
  }

  /** Whether the user may correct what others have written here. */
  get canCorrect(): boolean {
    return this.isChannel && !!this.chat.my_rights?.edit_messages;
  }

  /** The message above the conversation. */
  get pinned(): Message | null | undefined {
    return pinnedIn(this.chat, this.topicId);
  }

  get canPin(): boolean {
    // Of a topic that was opened by its number, the record may not be there yet.
    return this.topic?.can_pin ?? (this.chat.type === 'private' || !!this.chat.my_perms?.pin_messages);
  }

  /** Messages here are encrypted on the device; nothing may go out in clear. */
  get isSecret(): boolean {
    return this.chat.type === 'secret' || !!this.chat.secret;
  }

  /** A private chat with another human being. */
  get withPerson(): boolean {
    return this.chat.type === 'private' && !this.chat.saved && !!this.chat.peer && !this.chat.peer.is_bot;
  }

  get topicClosed(): boolean {
    return !!this.topic && !this.isAdmin && (!!this.topic.closed || this.topic.can_send === false);
  }

  get peer(): User | null {
    return userStatus(this.chat.peer) ?? null;
  }

  /** Whether this conversation is the one on screen, and not beneath another page. */
  get onTop(): boolean {
    return stack.at(-1) === this.entry;
  }

  /** Whether the user is here: neither beneath another page, nor about to read another conversation. */
  get isOpen(): boolean {
    return this.onTop && !this.givesWay;
  }

  /**
   * Another conversation was chosen, and is on its way. Until the returned function is called, what is written here counts as
   * unread, and the focus stays away.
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

  /** A loaded message as the user sees it. */
  message(id: number): Message | undefined {
    const found = findMessage(this.id, id);
    return found && shownOf(this, found);
  }

  /** The message that an element of the list belongs to. */
  messageOf(element: Element): Message | undefined {
    const row = element.closest<HTMLElement>('[data-id], [data-temp]');
    if (row?.dataset.id) return this.message(Number(row.dataset.id));
    return state.msgs.get(this.id)?.find((message) => message.temp === Number(row?.dataset.temp));
  }
}
