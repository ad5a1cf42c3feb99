/*
 * Builds the typing line of a chat from the entries in `state.typing`, with names unless the chat
 * is private.
 */
import { firstWord } from '#common/format';
import { own } from '#common/own';
import type { TypingKind } from '#common/types';
import { state } from '../state';

const VERBS: { [K in TypingKind]?: string } = { voice: 'записывает аудио', video: 'записывает видео', upload: 'отправляет файл' };

/** The line "… печатает" of a chat. */
export function typingText(chatId: number): string {
  // Expired entries may still be in the map, so they are skipped here.
  const active = [...(state.typing.get(chatId) ?? [])].filter(([, entry]) => entry.until > Date.now());
  if (!active.length) return '';
  const verb = own(VERBS, active[0][1].kind) ?? 'печатает';
  const chat = state.chats.get(chatId);
  if (chat?.type === 'private') return verb;
  const nameOf = (id: number) => chat?.members?.find((member) => member.id === id)?.name;
  // At most two names are shown, and the first active entry sets the verb for both.
  const names = active.map(([id, entry]) => firstWord(nameOf(id) ?? entry.name)).filter(Boolean);
  return names.length ? `${names.slice(0, 2).join(', ')} ${verb}` : verb;
}
