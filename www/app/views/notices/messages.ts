import { isNews } from '#common/messages/content';
import { straight } from '#common/messages/plaintext';
import type { Chat, Message } from '#common/types';
import { badge, card, face } from '#components/newscard';
import { bus } from '#core/bus';
import type { Events } from '#core/events';
import { maskOf, previewText } from '#core/messages/preview';
import { faceOf } from '#core/people/presence';
import { inBackground, native } from '#core/platform';
import { settings } from '#core/settings';
import { state } from '#core/state';
import { banner } from '#kit/banner';
import { firstOfMany } from '#kit/firstofmany';
import { beep } from '#kit/sounds';
import { haptic } from '#kit/touch';
import { openChat } from '#screens';

/** Title and text of the notification for a message, or null when the chat is muted. */
export function noticeOf(
  message: Message,
  chat: Chat | undefined,
  preview: boolean,
): { title: string; text: string; masked: boolean } | null {
  if (!chat || chat.muted || !isNews(message)) return null;
  if (chat.forum && chat.muted_topics?.includes(message.topic_id ?? 0)) return null;
  const mask = maskOf(chat);
  if (mask) return { ...mask, masked: true };
  const sender = message.sender?.name;
  const title = (chat.type === 'private' && sender) || chat.title;
  let text = preview ? previewText(message) : 'Новое сообщение';
  if (chat.secret) text = '🔒 Новое секретное сообщение';
  return { title, text: chat.type === 'group' && sender ? `${sender}: ${text}` : text, masked: false };
}

const isFirst = firstOfMany();

export function showMessage({ msg, otherTopic }: Events['msg:notify']): void {
  const chat = state.chats.get(msg.chat_id);
  const notice = noticeOf(msg, chat, settings.preview);
  if (!chat || !notice) return;
  const { title, text, masked } = notice;
  if (inBackground()) return native('notifyMessage', straight(title), straight(text), chat.hidden ? '0' : String(chat.id));
  if (state.openChat === chat.id && !otherTopic) return beep('in');
  beep('notify');
  haptic(20);
  const picture = masked ? badge('🔒') : face(faceOf(chat));
  const open = () => {
    if (chat.hidden) return;
    // `openChat` opens a server with the channel of this message.
    if (chat.server) void openChat(chat.id, null, { jumpTo: msg.id ?? undefined });
    // The chat may be open already, but with another topic.
    else if (chat.forum) void openChat(chat.id, null, { topic: msg.topic_id ?? 0 });
    else bus.emit('open:chat', chat.id);
  };
  const hide = banner(card(picture, title, text), open, { unheard: !isFirst() });
  shown = otherTopic ? null : { chatId: chat.id, hide };
}

/** The notification on screen. It disappears when its chat is opened: it covers the head of the page. */
let shown: { chatId: number; hide: () => void } | null = null;
bus.on('chats', (id) => {
  if (!shown || id !== shown.chatId || id !== state.openChat) return;
  shown.hide();
  shown = null;
});
