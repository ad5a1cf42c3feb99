import { own } from '#common/own';
import type { Chat, Message } from '#common/types';
import { api, requestKey } from '#core/api';
import { bus } from '#core/bus';
import { fetchChat } from '#core/chats/chats';
import { postText } from '#core/messages/outbox';
import { maskOf } from '#core/messages/preview';
import { inBackground, native } from '#core/platform';
import { secretPayload } from '#core/secret/payload';
import { isMe, state } from '#core/state';

declare global {
  interface Window {
    /** The desktop application calls this with an answer typed in the overlay. */
    __vqOverlaySend?: (chatId: number | string, text: string) => void;
  }
}

const LABELS: Record<string, string> = {
  image: '📷 Фото',
  video: '🎬 Видео',
  voice: '🎤 Голосовое',
  sticker: '😀 Стикер',
  file: '📎 Файл',
  audio: '🎵 Музыка',
};

function wordsOf({ type, text = '' }: Message): string {
  if (type === 'text') return text;
  if (type === 'enc') return '🔒 Секретное сообщение';
  return `${own(LABELS, type) ?? 'Сообщение'}${text && ` ${text}`}`;
}

/** The sender, and the title of a group. */
function titleOf({ sender }: Message, chat: Chat | undefined): string {
  if (chat && chat.type !== 'private') return chat.title + (sender?.name ? ` · ${sender.name}` : '');
  return sender?.name || chat?.title || 'Vantiro';
}

/** The topic of each chat's last message in the overlay. An answer goes there, whatever topic is open in the window. */
const topics = new Map<number, number>();

function show(message: Message): void {
  const { id, chat_id, sender, type, topic_id } = message;
  const chat = state.chats.get(chat_id);
  if (isMe(sender) || message.pending || type === 'system' || chat?.muted) return;
  // The user is looking at the messenger itself.
  if (document.hasFocus() && !inBackground()) return;
  topics.set(chat_id, topic_id ?? 0);
  const { title, text } = (chat && maskOf(chat)) ?? { title: titleOf(message, chat), text: wordsOf(message) };
  // `slice` may cut an emoji in half: a lone surrogate is removed.
  const beginning = text.slice(0, 200).replace(/[\uD800-\uDBFF]$/, '');
  const record = { chat_id: chat?.hidden ? '0' : String(chat_id), topic_id: topic_id ?? 0, id, title, text: beginning };
  native('overlay', JSON.stringify({ msg: record }));
}

async function answer(chatId: number, given: string): Promise<void> {
  const text = given.trim();
  if (!chatId || !text) return;
  try {
    const chat = state.chats.get(chatId) ?? (await fetchChat(chatId));
    if (chat.type !== 'secret' && !chat.secret)
      return void (await postText(chatId, { type: 'text', text, topic_id: topics.get(chatId) ?? 0 }));
    const sealed = await secretPayload(chat, { t: 'text', text });
    await api.post(`/api/chats/${chatId}/messages`, { type: 'enc', text: sealed, key: requestKey() }, { once: true });
  } catch (error) {
    // The text goes into the text field of its chat.
    bus.emit('outbox:refused', { chatId, text, error: error instanceof Error ? error.message : String(error) });
  }
}

/** Sends new messages to the overlay, and answers typed there to the service. */
export function feedMessages(): void {
  // `msg:notify` comes after the chat's record, which tells whether the chat is muted, locked or hidden.
  bus.on('msg:notify', ({ msg, otherTopic }) => otherTopic || show(msg));
  window.__vqOverlaySend = (chatId, text) => void answer(Number(chatId), String(text));
}
