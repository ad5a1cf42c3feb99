/*
 * Draws a sticker without the usual bubble, with its time below. `picture` steps in when
 * `stickerHtml` has no drawing for the media. A sticker with a `pack_id` becomes a button, any
 * other a plain image with the same name.
 */
import { html } from '#kit/html';
import { stickerHtml } from '#media/sticker';
import { type Body, headBubble } from './frame';
import { picture } from './media';
import { metaHtml } from './meta';

export const sticker: Body<'sticker'> = (frame) => {
  const { view, message, own } = frame;
  const media = message.media ?? {};
  const drawing = stickerHtml(media) ?? picture(media);
  const name = `Стикер ${media.emoji ?? ''}`;
  return {
    look: 'clean',
    content: html`${(message.reply_to || message.new_key) && headBubble(frame)}${
      media.pack_id
        ? html`<button class="m-sticker" data-act="pack" aria-label="${name}">${drawing}</button>`
        : html`<div class="m-sticker" role="img" aria-label="${name}">${drawing}</div>`
    }${metaHtml(view, message, own, 'below')}`,
  };
};
