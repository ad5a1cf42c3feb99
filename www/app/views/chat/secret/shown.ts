import type { Message } from '#common/types';
import { asWished } from '../list/wished';
import type { ChatView } from '../view';

const opened = new WeakMap<ChatView, Map<number | string, Message>>();

/** The decrypted messages of a conversation, by their id, or by the key with which they were sent from here. */
export function openedIn(view: ChatView): Map<number | string, Message> {
  let known = opened.get(view);
  if (!known) opened.set(view, (known = new Map()));
  return known;
}

/** A message as the user sees it: with unconfirmed changes, and decrypted if possible. */
export function shownOf(view: ChatView, record: Message): Message {
  const message = asWished(record);
  if (message.type !== 'enc') return message;
  const known = openedIn(view);
  const plain = known.get(message.id ?? 0) ?? known.get(message.key ?? '');
  if (!plain) return message;
  const { type, text, media, reply_to } = plain;
  return { ...message, type, text, media, reply_to: message.reply_to?.deleted ? message.reply_to : reply_to, __enc: true };
}
