import type { Message } from '#common/types';
import { isMadeUp, MADE_UP } from '#core/messages/unsealed';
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

const BARE: Partial<Message> = { type: 'text', text: MADE_UP, media: null, reply_to: null, reply_markup: null };

/** A message as the user sees it: with unconfirmed changes, and decrypted if possible. */
export function shownOf(view: ChatView, record: Message): Message {
  const message = asWished(record);
  if (message.type !== 'enc') return isMadeUp(message) ? { ...message, ...BARE } : message;
  const plain = plainOf(view, message);
  if (!plain) return message;
  const { type, text, media, reply_to, new_key } = plain;
  const answered = message.reply_to?.deleted ? message.reply_to : reply_to;
  // Nobody has sealed these: the service would have added them.
  const foreign = { forward_from: null, via_bot: null, reply_markup: null };
  return { ...message, ...foreign, type, text, media, reply_to: answered, new_key, __enc: true };
}
