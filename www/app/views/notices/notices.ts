/*
 * Turns notices of the service and mentions in groups into banners, and warnings into a dialog
 * that waits for an answer. `showNotice` looks up the words by kind in `KINDS` and hands kinds it
 * doesn't find there to `showActivity`. Both paths consult `state.chats`, so that a hidden chat
 * isn't named on screen. `showFriend` is passed on from here because the starting code loads this
 * module for friend events too.
 */
import { dayMonth, hm, quoted } from '#common/format';
import { plainText } from '#common/messages/plaintext';
import { coins } from '#common/money';
import { own } from '#common/own';
import type { Notice } from '#common/types';
import { face } from '#components/newscard';
import type { Events } from '#core/events';
import { maskOf } from '#core/messages/preview';
import { inBackground } from '#core/platform';
import { state } from '#core/state';
import { banner } from '#kit/banner';
import { modal } from '#kit/dialog';
import { animEmoji } from '#kit/emoji';
import { type Html, html } from '#kit/html';
import { logoSvg } from '#kit/logo';
import { openChat, openWallet } from '#screens';
import { showActivity } from './people';
import './notices.css';

export { showFriend } from './people';

/**
 * What a kind of notice puts into its banner. Without `open`, a tap has no action of its own.
 */
interface Content {
  emoji: string;
  title: string;
  text: string;
  /** The action of a tap. */
  open?(): unknown;
}

/** A notice whose text may have several lines: a code or reason must be readable as a whole. */
const tall = (picture: Html, title: string, text: string): Html =>
  html`${picture}<span class="grow notice"><b>${title}</b><small>${text}</small></span>`;

const sign = (emoji: string): Html => html`<span class="notice-sign">${animEmoji(emoji, 34)}</span>`;

/** The texts of the service's notices, by kind. */
const KINDS: Record<string, (notice: Notice) => Content> = {
  // `||` and not `??`: an empty device name gets the general word too.
  login_code: ({ code, device }) => ({
    emoji: '🔐',
    title: `Код для входа: ${code}`,
    text: `Попытка входа: ${device || 'устройство'}. Если это не вы — не сообщайте код!`,
  }),
  // `until` is a time in milliseconds. The reason is optional and takes its separator with it, so
  // that the text never ends in a loose dot.
  muted: ({ until, reason, chat_id }) => ({
    emoji: '🔇',
    title: 'Вы не можете писать в чат',
    text: `До ${dayMonth(Number(until))}, ${hm(Number(until))}${reason ? ` · ${reason}` : ''}`,
    open: chat_id ? () => openChat(chat_id) : undefined,
  }),
  auction_won: ({ emoji, name, amount }) => ({
    emoji: emoji || '🏆',
    title: 'Вы выиграли аукцион!',
    text: `${quoted(name)} теперь ваш · ${coins(amount)}`,
  }),
  auction_sold: ({ name, amount }) => ({
    emoji: '💰',
    title: 'Аукцион завершён',
    text: `${quoted(name)} продан, вы получили ${coins(amount)}`,
    open: openWallet,
  }),
  auction_expired: ({ name }) => ({ emoji: '⌛', title: 'Аукцион без ставок', text: `${quoted(name)} вернулся в ваш профиль` }),
  market_sold: ({ name, amount }) => ({
    emoji: '💰',
    title: 'Подарок продан',
    text: `${quoted(name)} купили, +${coins(amount)}`,
    open: openWallet,
  }),
  giveaway_won: ({ amount, title, chat_id }) => ({
    emoji: '🎉',
    title: 'Вы выиграли в розыгрыше!',
    text: `+${coins(amount)}${title ? ` · ${title}` : ''}`,
    open: chat_id ? () => openChat(chat_id) : undefined,
  }),
  sub_expired: ({ title, chat_id }) => ({
    emoji: '💎',
    title: 'Подписка закончилась',
    text: `Канал ${quoted(title)} — продлите, чтобы читать дальше`,
    open: chat_id ? () => openChat(chat_id) : undefined,
  }),
};

/**
 * The order matters: a warning and a broadcast return early, as neither has an entry in `KINDS`.
 */
export function showNotice(notice: Notice): void {
  if (notice.kind === 'warning') {
    void modal({ title: '⚠️ Предупреждение', text: notice.text, buttons: [{ label: 'Понятно', cls: 'primary' }] });
    return;
  }
  const { chat_id, text } = notice;
  // A notice without a chat looks up 0. If no chat is found, `hidden` is undefined and the notice
  // is shown with its own title.
  const { hidden } = state.chats.get(chat_id ?? 0) ?? {};
  if (notice.kind === 'broadcast') {
    // The text may name the hidden chat.
    const said = (!hidden && text) || 'Новое сообщение';
    banner(tall(logoSvg(42), 'Vantiro', said), chat_id && !hidden ? () => void openChat(chat_id) : undefined);
    return;
  }
  // `own` keeps inherited names such as `constructor` from counting as kinds. For a hidden chat
  // the entry gets a copy with a neutral title, so a prize reads «+5 ₽ · Скрытый чат»; the notice
  // itself stays unchanged for `showActivity`, which does its own masking.
  const content = own(KINDS, notice.kind)?.(hidden ? { ...notice, title: 'Скрытый чат' } : notice);
  if (content) banner(tall(sign(content.emoji), content.title, content.text), content.open);
  else showActivity(notice);
}

export function showMention({ chat_id, message_id, from, text, title }: Events['ws:mention']): void {
  const chat = state.chats.get(chat_id);
  // The user may have read the message while this module was loading.
  if (state.openChat === chat_id || inBackground() || (chat?.last_read_id ?? 0) >= message_id) return;
  // A chat that isn't in the state yet has no mask, so the mention is shown with the names from
  // the event.
  const mask = chat && maskOf(chat);
  const content = mask
    ? tall(sign('🔒'), mask.title, mask.text)
    : tall(face(from), `${from.name} · ${title}`, `упомянул(а) вас: ${plainText(text)}`);
  // A tap does nothing for a hidden chat, whose banner doesn't say where the message is. A locked
  // one is opened at the message, although its banner is masked.
  banner(content, () => chat?.hidden || void openChat(chat_id, null, { jumpTo: message_id }));
}
