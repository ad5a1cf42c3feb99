import { debounce } from '#core/async';
import { openTopics } from '#core/opentopics';
import { inBackground } from '#core/platform';
import { readChat, readTopic } from '#core/readmarks';
import { seal } from '#core/seal';
import type { ChatView } from '../view';

/** Marks the conversation as read, a moment after the last call. */
export function markRead(view: ChatView): void {
  if (!view.onTop || inBackground()) return;
  view.readSoon ??= debounce(250, () => {
    // Whoever is on the way to an older message doesn't see the newest ones.
    if (view.jumpToId !== null) return;
    // Nobody reads beneath the lock of the application.
    if (seal.on) return;
    // The loaded messages may be those of another topic by now.
    if (openTopics.get(view.id) !== view.topicId) return;
    if (view.topicId === undefined) readChat(view.id);
    else view.topicReadId = readTopic(view.id, view.topicId, view.topicReadId);
  });
  view.readSoon();
}

/** Whoever leaves within that moment has seen what is there, and nothing of what comes later. */
export const leaveRead = (view: ChatView): void => view.readSoon?.now();
