/*
 * Turns events from the bus into notices: a banner, mostly with a sound, or a native notification
 * for messages that come in the background. For a message, noticeOf first decides whether anything
 * may be said and in which words, and the `msg:notify` handler then picks the way to show it. That
 * handler keeps the latest message banner in `told`, so that the `chats` handler can take it away
 * once its chat is open. Friend requests and activity go straight to a banner whose tap leads to
 * the matching screen.
 */
import { bus } from '#core/bus';
import { straight } from '#core/plaintext';
import { inBackground, native } from '#core/platform';
import { faceOf } from '#core/presence';
import { previewText } from '#core/preview';
import { settings } from '#core/settings';
import { state } from '#core/state';
import type { Chat, Face, Message } from '#core/types';
import { avatar } from './avatar';
import { banner } from './banner';
import { type Html, html } from './html';
import { logoSvg } from './logo';
import { beep } from './sounds';
import { haptic } from './touch';

const card = (picture: Html, title: string, text: string): Html =>
  html`${picture}<span class="grow"><b class="name">${title}</b><small class="name">${text}</small></span>`;

const badge = (emoji: string): Html => html`<span class="avatar g7" style="--sz:42px"><span class="av">${emoji}</span></span>`;

const face = (who: Face): Html => avatar(who, 42);

/** What may be known of news from a protected chat: neither its name nor a word. */
export const maskOf = ({ locked, hidden }: Pick<Chat, 'locked' | 'hidden'>): { title: string; text: string } | null =>
  locked || hidden ? { title: 'Vantiro', text: '🔒 Новое сообщение' } : null;

/** What a notice of the message says, or null when the chat is to stay silent. */
export function noticeOf(
  message: Message,
  chat: Chat | undefined,
  preview: boolean,
): { title: string; text: string; masked: boolean } | null {
  if (!chat || chat.muted || message.type === 'system') return null;
  // A message without a topic counts as topic 0, so muting 0 silences those as well.
  if (chat.forum && chat.muted_topics?.includes(message.topic_id ?? 0)) return null;
  // The mask must come before sender, title and text are read: whatever is returned below may name
  // the chat or quote the message.
  const mask = maskOf(chat);
  if (mask) return { ...mask, masked: true };
  const sender = message.sender?.name;
  const title = (chat.type === 'private' && sender) || chat.title;
  let text = preview ? previewText(message) : 'Новое сообщение';
  // Replaces the preview even when previews are switched on.
  if (chat.secret) text = '🔒 Новое секретное сообщение';
  // In a group the title is the group's, so the sender goes into the text: "Аня: Привет". A
  // private chat already has the sender as its title.
  return { title, text: chat.type === 'group' && sender ? `${sender}: ${text}` : text, masked: false };
}

bus.on('msg:notify', ({ msg, otherTopic }) => {
  const chat = state.chats.get(msg.chat_id);
  const notice = noticeOf(msg, chat, settings.preview);
  if (!chat || !notice) return;
  const { title, text, masked } = notice;
  // A hidden chat is passed on as '0', so its id doesn't leave with the notification.
  if (inBackground()) return native('notifyMessage', straight(title), straight(text), chat.hidden ? '0' : String(chat.id));
  // The message appears in the open chat itself, so a sound is enough. Another topic of the same
  // chat isn't on screen and still gets a banner.
  if (state.openChat === chat.id && !otherTopic) return beep('in');
  beep('notify');
  haptic(20);
  const picture = masked ? badge('🔒') : face(faceOf(chat));
  const hide = banner(card(picture, title, text), () => {
    // The banner of a hidden chat stays silent about which chat it was, even when tapped.
    if (!chat.hidden) bus.emit('open:chat', chat.id);
  });
  // A later message replaces this, so only the newest banner can be hidden. One about another
  // topic isn't kept, since having the chat open doesn't show that topic.
  told = otherTopic ? null : { chatId: chat.id, hide };
});

/** Who opens the chat has got the message, and needs the head of the page that the notice covers. */
let told: { chatId: number; hide: () => void } | null = null;
// Both checks are needed: `chats` may name a chat that isn't open, and the open chat may not be
// the one in the banner.
bus.on('chats', (id) => {
  if (!told || id !== told.chatId || id !== state.openChat) return;
  told.hide();
  told = null;
});

bus.on('ws:friend', ({ type, user }) => {
  if (type === 'request') {
    beep('notify');
    banner(card(face(user), user.name, 'хочет добавить вас в друзья'), () => bus.emit('open:friends'));
  }
  if (type === 'accepted') banner(card(face(user), user.name, 'принял(а) вашу заявку в друзья 🎉'), () => bus.emit('open:user', user.id));
});

/**
 * The keys are values of `kind`. They are looked up with Object.hasOwn, so a kind like "toString"
 * finds no inherited function.
 */
const ACTIVITY: Record<string, (notice: { text?: string; emoji?: string }) => string> = {
  like: () => 'нравится ваш пост ❤️',
  comment: ({ text }) => `прокомментировал(а): ${text ?? ''}`,
  reaction: ({ emoji }) => `отреагировал(а) ${emoji ?? ''} на сообщение`,
};

bus.on('ws:notify', (notice) => {
  const { kind, title, text = '', user, chat_id, post_id } = notice;
  // Does nothing when the notice names no chat, so a tap on such a banner leads nowhere.
  const openChat = () => {
    if (chat_id) bus.emit('open:chat', chat_id);
  };
  if (kind === 'import_done' || kind === 'owner' || kind === 'chat_sold') {
    beep('notify');
    banner(card(badge(kind === 'import_done' ? '📥' : '👑'), title || 'Vantiro', text));
  } else if (kind === 'broadcast') {
    banner(card(logoSvg(42), 'Vantiro', text || 'Новое сообщение'), openChat);
  } else if (Object.hasOwn(ACTIVITY, kind) && user && !document.hidden) {
    // A reaction is seen where it happens.
    if (kind === 'reaction' && chat_id === state.openChat) return;
    // A post takes precedence over a chat when the notice has both.
    banner(card(face(user), user.name, ACTIVITY[kind](notice)), () => {
      if (post_id) bus.emit('open:post', post_id);
      else openChat();
    });
  }
});
