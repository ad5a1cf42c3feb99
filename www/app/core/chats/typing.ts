import { firstWord } from '#common/format';
import { own } from '#common/own';
import type { TypingKind } from '#common/types';
import { bus } from '../bus';
import { state } from '../state';

const VERBS: { [K in TypingKind]?: string } = { voice: 'записывает аудио', video: 'записывает видео', upload: 'отправляет файл' };

/** The line "… печатает" of a chat. */
export function typingText(chatId: number): string {
  const active = [...(state.typing.get(chatId) ?? [])].filter(([, entry]) => entry.until > Date.now());
  if (!active.length) return '';
  const verb = own(VERBS, active[0][1].kind) ?? 'печатает';
  const chat = state.chats.get(chatId);
  if (chat?.type === 'private') return verb;
  const nameOf = (id: number) => chat?.members?.find((member) => member.id === id)?.name;
  const names = active.map(([id, entry]) => firstWord(nameOf(id) ?? entry.name)).filter(Boolean);
  return names.length ? `${names.slice(0, 2).join(', ')} ${verb}` : verb;
}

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
