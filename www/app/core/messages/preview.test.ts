/*
 * Feeds partial messages to `previewText` and compares the one line that comes back, with the same
 * `state.me` for the whole table.
 */
import { expect, test } from 'vitest';
import type { Message } from '#common/types';
import { state } from '../state';
import { previewText } from './preview';

const me = { id: 1, name: 'Я' };
const lena = { id: 2, name: 'Лена' };
// Must be set before the rows run: `previewText` passes this id on, and by it a missed call from
// `me` reads as cancelled, one from `lena` as missed.
state.me = me;

// The rows have no `chat_id`, so `isMadeUp` looks up chat 0, which isn't set here, and the wording
// comes from the common `previewText`. A `chat_sale` without a price reads as 0 ₽.
test.each<[Partial<Message> | null, string]>([
  [null, ''],
  [{ type: 'text', text: '**Привет**, ||тайна||' }, 'Привет, ▒▒▒▒'],
  [{ type: 'image', deleted: true }, 'Сообщение удалено'],
  [{ type: 'enc', text: 'v1:abc' }, '🔒 Секретное сообщение'],
  [{ type: 'image' }, '🖼 Фото'],
  [{ type: 'image', text: 'Закат' }, '🖼 Закат'],
  [{ type: 'gif', text: 'ха' }, 'GIF ха'],
  [{ type: 'sticker', media: { emoji: '👋' } }, '👋 Стикер'],
  [{ type: 'file', media: { name: 'смета.pdf' } }, '📎 смета.pdf'],
  [{ type: 'checklist', text: 'x', media: { title: 'Сборы' } }, '☑️ Сборы'],
  [{ type: 'image', price: 50, media: { locked: true } }, '💎 Платная публикация'],
  [{ type: 'image', price: 50, text: 'Анонс', media: { locked: true } }, '💎 Платная публикация: Анонс'],
  [{ type: 'giveaway', media: { title: 'Плед' } }, '🎁 Розыгрыш: Плед'],
  [{ type: 'chat_sale', media: { title: 'Дача' } }, '👑 Продажа «Дача» · 0\u00A0₽'],
  [{ type: 'import_req', media: { source: 'whatsapp' } }, '📥 Перенос истории из WhatsApp'],
  [{ type: 'game', media: { game: 'rps' } }, '🎮 Камень, ножницы, бумага'],
  [{ type: 'call', media: { status: 'missed' }, sender: me }, '📞 Отменённый звонок'],
  [{ type: 'call', media: { status: 'missed', video: true }, sender: lena }, '📹 Пропущенный звонок'],
  [{ type: 'call', media: { status: 'ended' }, sender: lena }, '📞 Входящий звонок'],
])('%o reads "%s"', (message, line) => {
  expect(previewText(message)).toBe(line);
});
