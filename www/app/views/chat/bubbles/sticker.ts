import type { StickerMedia } from '#core/types';
import { animEmoji } from '#kit/emoji';
import { type Html, html } from '#kit/html';
import { type Body, headBubble } from './frame';
import { picture } from './media';
import { metaHtml } from './meta';

const moving = ({ kind, url = '' }: StickerMedia): boolean => /^(tgs|webm)$/.test(kind ?? '') || /\.(tgs|webm)$/.test(url);

function drawing(sticker: StickerMedia): Html {
  // A moving sticker shows the still picture that comes with it.
  const still = moving(sticker) ? sticker.preview : (sticker.url ?? sticker.preview);
  return sticker.builtin || !still ? animEmoji(sticker.emoji || '😊', 160) : picture({ url: still });
}

export const sticker: Body<'sticker'> = (frame) => {
  const { view, message, own } = frame;
  return {
    look: 'clean',
    content: html`${message.reply_to && headBubble(frame)}<div class="m-sticker">${drawing(message.media ?? {})}</div>${metaHtml(view, message, own, 'below')}`,
  };
};
