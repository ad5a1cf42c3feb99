import type { Message } from '#common/types';
import { asWished } from '../list/wished';
import type { ChatView } from '../view';

/** A decrypted message, or one that is sent from here. */
interface Opened {
  /** The record that was decrypted. That of a message sent from here has no id until the service's record comes. */
  record: Pick<Message, 'id' | 'text' | 'sender'>;
  plain: Message;
  /** Called when a sent message gets its id. */
  onSent?(id: number): void;
}

const opened = new WeakMap<ChatView, Map<number | string, Opened>>();

/** The decrypted messages of a conversation, by their id, or by the key with which they were sent from here. */
export function openedIn(view: ChatView): Map<number | string, Opened> {
  let known = opened.get(view);
  if (!known) opened.set(view, (known = new Map()));
  return known;
}

/** The decrypted message of a record. The service could send other records with the same id or key: each is shown as one message. */
function plainOf(view: ChatView, { id, key, text, sender }: Message): Message | undefined {
  const known = openedIn(view);
  const found = known.get(id ?? 0) ?? known.get(key ?? '');
  if (!found || found.record.text !== text || found.record.sender?.id !== sender?.id) return undefined;
  if (id && !found.record.id) {
    found.record.id = id;
    found.onSent?.(id);
  }
  return found.record.id === id ? found.plain : undefined;
}

/** A message as the user sees it: with unconfirmed changes, and decrypted if possible. */
export function shownOf(view: ChatView, record: Message): Message {
  const message = asWished(record);
  if (message.type !== 'enc') return message;
  const plain = plainOf(view, message);
  if (!plain) return message;
  const { type, text, media, reply_to } = plain;
  return { ...message, type, text, media, reply_to: message.reply_to?.deleted ? message.reply_to : reply_to, __enc: true };
}
