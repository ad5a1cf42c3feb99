import { bus } from '../bus';
import { keepAside, keepIn, keptIn, placeOf } from '../chats/drafts';
import type { Events } from '../events';

/** Puts a refused text back into the draft of its chat or topic. */
function giveBack({ chatId, topic, text, reply_to, quote }: Events['outbox:refused']): void {
  if (!text) return;
  const place = placeOf(chatId, topic);
  const kept = keptIn(place);
  // A draft begun since keeps the message that it answers.
  const unsent = kept.text ? { ...kept, text: `${kept.text}\n${text}` } : { ...kept, text, ...(reply_to && { reply_to, quote }) };
  // The service doesn't keep drafts of topics.
  if (topic === undefined) keepAside(chatId, unsent);
  else keepIn(place, unsent);
  bus.emit('chats', chatId);
}

bus.on('outbox:refused', giveBack);
