import { bus } from '../bus';
import { state } from '../state';

/** The user's message has come, so they aren't typing any more. */
export function endTyping(chatId: number, userId: number): void {
  if (state.typing.get(chatId)?.delete(userId)) bus.emit('typing', chatId);
}

bus.on('ws:typing', ({ chat_id, user_id, name, kind }) => {
  let entries = state.typing.get(chat_id);
  if (!entries) state.typing.set(chat_id, (entries = new Map()));
  entries.set(user_id, { until: Date.now() + 5500, name, kind });
  bus.emit('typing', chat_id);
  setTimeout(() => bus.emit('typing', chat_id), 5600);
});
