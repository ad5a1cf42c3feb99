import { seal } from '#core/account/seal';
import { debounce } from '#core/async';
import { openTopics } from '#core/chats/opentopics';
import { readChat, readTopic } from '#core/chats/readmarks';
import { inBackground } from '#core/platform';
import type { ChatView } from '../view';

/** Tells the service what the user has read in a conversation. */
export class Reading {
  /** Up to which message the topic was last marked from here. */
  private topicReadId = 0;
  private readonly soon = debounce(250, () => this.tell());

  constructor(private readonly view: ChatView) {}

  /** Marks the conversation as read, a moment after the last call. */
  mark(): void {
    if (this.view.isOpen && !inBackground()) this.soon();
  }

  /** Whoever leaves within that moment has seen what is there, and nothing of what comes later. */
  leave(): void {
    this.soon.now();
  }

  private tell(): void {
    const { id, topicId, jumpToId, place } = this.view;
    // Whoever is on the way to an older message doesn't see the newest ones.
    if (jumpToId !== null) return;
    // Nor does whoever reads further up.
    if (place.newBelow) return;
    // Nobody reads beneath the lock of the application.
    if (seal.on) return;
    // The loaded messages may be those of another topic by now.
    if (openTopics.get(id) !== topicId) return;
    if (topicId === undefined) readChat(id);
    else this.topicReadId = readTopic(id, topicId, this.topicReadId);
  }
}
