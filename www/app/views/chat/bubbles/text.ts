import { graphemes } from '#common/messages/letters';
import { emojiCount } from '#common/messages/plaintext';
import { previewText } from '#core/messages/preview';
import { animEmoji } from '#kit/emoji';
import { html } from '#kit/html';
import { richText } from '#kit/richtext';
import { type Body, textBlock } from './frame';
import { metaHtml } from './meta';

/** The font sizes of one, two and three emoji that are the whole text. */
const SIZES = [128, 84, 68];

const CUSTOM_EMOJI = /\u{E0065}[\u{E0030}-\u{E0039}]/u;

export const text: Body<'text'> = (frame) => {
  const { view, message, own, sender, head } = frame;
  const size = SIZES[emojiCount(message.text) - 1];
  if (size && !head) {
    const emoji = graphemes(message.text).map((one) =>
      CUSTOM_EMOJI.test(one) ? html`<span style="font-size:${Math.round(size / 1.35)}px">${richText(one)}</span>` : animEmoji(one, size),
    );
    return { look: 'big', content: html`<div class="m-big">${emoji}</div>${metaHtml(view, message, own, 'below')}` };
  }
  return { content: html`${sender}${head}${textBlock(frame)}` };
};

/** Media that this client can't draw: their caption, or a description. */
export const inWords: Body = (frame) => ({
  content: html`${frame.sender}${frame.head}${textBlock(frame, frame.message.text || previewText(frame.message))}`,
});

/** A kind of message that this client doesn't know: its text without markup. */
export const unknown: Body = ({ view, message, own, sender, head }) => ({
  content: html`${sender}${head}<div class="m-text">${
    (message.type !== 'enc' && message.text) || previewText(message)
  }${metaHtml(view, message, own)}</div>`,
});
