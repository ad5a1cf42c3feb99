import { seal } from '#core/account/seal';
import { debounce } from '#core/async';
import { openTopics } from '#core/chats/opentopics';
import { readChat, readTopic } from '#core/chats/reading';
import { inBackground } from '#core/platform';
import type { ChatView } from '../view';

/** Marks messages as read on the service. */
export class Reading {
  /** The newest message of the topic that was marked from here. */
  private topicReadId = 0;
  private readonly soon = debounce(250, () => this.markNow());

  constructor(private readonly view: ChatView) {}

  /** Marks the conversation as read, shortly after the last call. */
  mark(): void {
    if (this.view.isOpen && !inBackground()) this.soon();
  }

  /** Marks what is on screen at once: messages that come after leaving must stay unread. */
  leave(): void {
    this.soon.now();
  }

  private markNow(): void {
    const { id, topicId, jumpToId, place } = this.view;
    // The list is about to jump to an older message: the newest ones aren't on screen.
    if (jumpToId !== null) return;
    // New messages have come below the visible part.
    if (place.newBelow) return;
    // The application is locked, and its screen covers the conversation.
    if (seal.on) return;
    // Another topic of the forum is open, and the loaded messages are its own.
    if (openTopics.get(id) !== topicId) return;
    if (topicId === undefined) readChat(id);
    else this.topicReadId = readTopic(id, topicId, this.topicReadId);
  }
}
