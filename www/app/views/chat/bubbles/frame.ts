import { isKind } from '#common/messages/content';
import type { Message, MessageType, User } from '#common/types';
import { previewText } from '#core/messages/preview';
import { animEmoji } from '#kit/emoji';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { nameHtml } from '#kit/names';
import { richText } from '#kit/richtext';
import { memberTag } from '../head/head';
import type { ChatView } from '../view';
import { translationHtml } from '../words/more';
import { metaHtml } from './meta';

/** Everything that the body of a bubble is drawn from. */
export interface Frame<T extends MessageType = MessageType> {
  view: ChatView;
  message: Message<T>;
  /** Sent by the user, and so on their side of the conversation. */
  own: boolean;
  /** The sender's name. The style sheet shows it in the first row of a run only. */
  sender: Html | null;
  /** Lines above the body: forwarded from, sent via a bot, the answered message. */
  head: Html | null;
}

export interface Drawn {
  content: Html;
  /** `media`: no padding; `clean` and `big`: no background; `plain`: the same background for sent and received messages. */
  look?: 'media' | 'clean' | 'big' | 'plain';
  /** The bubble's width in pixels, when a picture or video decides it. */
  width?: number;
}

export type Body<T extends MessageType = MessageType> = (frame: Frame<T>) => Drawn;

const SENDER_COLORS = ['#ff7a6b', '#ffa04d', '#3fcf8e', '#34c3ff', '#6a8dff', '#a67bff', '#ff6fcf', '#8fa2c0'];

export const senderColor = (index: number | null | undefined): string => SENDER_COLORS[(index ?? 0) & 7];

/** The sender's name. It isn't focusable: keys and screen readers reach the profile by the avatar beside it. */
const senderLine = (view: ChatView, user: User): Html =>
  html`<div class="m-sender" style="--c:${senderColor(user.color)}"><span class="name" data-act="sender">${nameHtml(user)}</span>${user.verified && icon('verified', 14)}${
    user.is_bot && html`<span>🤖</span>`
  }${user.emoji_status && animEmoji(user.emoji_status, 16)}${memberTag(view, user.id)}</div>`;

const replyBlock = (reply: NonNullable<Message['reply_to']>): Html =>
  html`<button class="m-reply" data-act="reply"><b class="name">${reply.sender_name}</b><span>${
    reply.quote ? `❝ ${reply.quote}` : previewText(reply) || '…'
  }</span></button>`;

/** The author of a forwarded message. Authors who hide their account have no id, and their name isn't a link. */
function forwardLine({ id, name }: NonNullable<Message['forward_from']>): Html {
  const words = html`Переслано от<b>${name}</b>`;
  return id ? html`<button class="m-fwd" data-act="author">${words}</button>` : html`<div class="m-fwd">${words}</div>`;
}

function headLines(message: Message): Html | null {
  const { forward_from: from, via_bot: bot, reply_to: reply, new_key: renewed } = message;
  const automatic = isKind(message, 'text') && message.media?.business;
  if (!from && !bot && !reply && !automatic && !renewed) return null;
  return html`${renewed && html`<div class="m-fwd">${icon('key', 12)} Ключи шифрования новые</div>`}${from && forwardLine(from)}${
    bot && html`<button class="m-fwd" data-act="viaBot"><span>через <b>@${bot.username}</b></span></button>`
  }${automatic && html`<div class="m-fwd">${icon('bolt', 12)} ${automatic === 'greeting' ? 'Приветствие' : 'Автоответ'}</div>`}${reply && replyBlock(reply)}`;
}

export function frameOf(view: ChatView, message: Message, own: boolean): Frame {
  // Messages of an imported history may come from people outside this private chat. Their ids are below 0.
  const named = !own && message.sender && (view.chat.type === 'group' || message.sender.id < 0) && message.sender;
  return { view, message, own, sender: named ? senderLine(view, named) : null, head: headLines(message) };
}

/** The lines above a picture, which has no padding of its own. The class `by` marks a block with the sender's name alone. */
export const headBlock = ({ sender, head }: Frame): Html | null =>
  sender || head ? html`<div class="${head ? 'm-head' : 'm-head by'}">${sender}${head}</div>` : null;

/** A small bubble for the lines above a body without a background, as a sticker. */
export const headBubble = ({ sender, head }: Frame): Html => html`<div class="bubble m-above">${sender}${head}</div>`;

const HEAPED = /\p{M}{4}/u;

/** A text with its markup, and the meta line at its end. */
export function textBlock({ view, message, own }: Frame, text = message.text): Html {
  const words = richText(text, { commands: !!view.chat.peer?.is_bot });
  const translation = translationHtml(view, message);
  const meta = metaHtml(view, message, own);
  return html`<div class="${HEAPED.test(text ?? '') ? 'm-text heaped' : 'm-text'}" data-act="text">${words}${!translation && meta}</div>${translation && html`${translation}${meta}`}`;
}

/** The end of a card: the message's text, or the meta line alone. */
export const ending = (frame: Frame): Html => (frame.message.text ? textBlock(frame) : metaHtml(frame.view, frame.message, frame.own));
