/*
 * Shows banners about friends and about what others did with the user's posts and messages. Taps
 * are sent as events on the bus, so this module doesn't need the screens that they open.
 * `showActivity` also takes the kinds that `showNotice` has no words for, and silently drops those
 * unknown here too.
 */
import { own } from '#common/own';
import type { Notice } from '#common/types';
import { badge, card, face } from '#components/newscard';
import { bus } from '#core/bus';
import type { Events } from '#core/events';
import { maskOf } from '#core/messages/preview';
import { state } from '#core/state';
import { banner } from '#kit/banner';
import { beep } from '#kit/sounds';

export function showFriend({ type, user }: Events['ws:friend']): void {
  if (type === 'request') {
    beep('notify');
    banner(card(face(user), user.name, 'хочет добавить вас в друзья'), () => bus.emit('open:friends'));
  }
  if (type === 'accepted') banner(card(face(user), user.name, 'принял(а) вашу заявку в друзья 🎉'), () => bus.emit('open:user', user.id));
}

/**
 * A kind listed here needs a `user` in its notice, whose name and face the banner shows; without
 * one nothing appears.
 */
const ACTIVITY: Record<string, (notice: Notice) => string> = {
  like: () => 'нравится ваш пост ❤️',
  comment: ({ text }) => `прокомментировал(а): ${text ?? ''}`,
  reaction: ({ emoji }) => `отреагировал(а) ${emoji ?? ''} на сообщение`,
};

/** The titles for protected chats, without names. */
const MASKED: Record<string, string> = { comment: '🔒 Новый комментарий', reaction: '🔒 Новая реакция' };

/** Shows what others did with the user's posts, messages and chats, and announcements of the service. */
export function showActivity(notice: Notice): void {
  const { kind, title, text = '', user, chat_id, post_id } = notice;
  const openChat = () => {
    if (chat_id) bus.emit('open:chat', chat_id);
  };
  // There is no return here: these kinds end at `!did` below, because `ACTIVITY` has no entry for
  // them. An entry there could cause a second banner.
  if (kind === 'import_done' || kind === 'owner' || kind === 'chat_sold') {
    beep('notify');
    banner(card(badge(kind === 'import_done' ? '📥' : '👑'), title || 'Vantiro', text));
  }
  const did = own(ACTIVITY, kind)?.(notice);
  // A reaction in the open chat is visible there.
  if (!did || !user || document.hidden || (kind === 'reaction' && chat_id === state.openChat)) return;
  const chat = state.chats.get(chat_id ?? 0);
  // A mask replaces name, face and words. A comment becomes «🔒 Новый комментарий», while a like,
  // which `MASKED` lacks, gets the mask's general text.
  const mask = chat && maskOf(chat);
  if (mask) banner(card(badge('🔒'), mask.title, own(MASKED, kind) ?? mask.text), () => chat.hidden || openChat());
  else banner(card(face(user), user.name, did), () => (post_id ? bus.emit('open:post', post_id) : openChat()));
}
