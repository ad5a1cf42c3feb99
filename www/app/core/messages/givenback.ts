import { bus } from '../bus';
import { keepAside, keepIn, keptIn, placeOf } from '../chats/drafts';
import type { Events } from '../events';

/** A text that had waited for a connection was refused: it is there again, as not sent yet. */
function giveBack({ chatId, topic, text, reply_to, quote }: Events['outbox:refused']): void {
  if (!text) return;
  const place = placeOf(chatId, topic);
  const kept = keptIn(place);
  // What was begun since keeps its answer.
  const unsent = kept.text ? { ...kept, text: `${kept.text}\n${text}` } : { ...kept, text, ...(reply_to && { reply_to, quote }) };
  // Those of topics stay on this device.
  if (topic === undefined) keepAside(chatId, unsent);
  else keepIn(place, unsent);
  bus.emit('chats', chatId);
}

bus.on('outbox:refused', giveBack);
