/*
 * Draws a round video message: the clip with its progress ring, then the transcript, if there is
 * one, in a bubble of its own, and the time below. While the message is pending the clip isn't a
 * button, and the upload cover lies on it until the file has arrived.
 */
import { dur } from '#common/format';
import { mediaUrl } from '#core/address';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { AROUND } from '../players/videonote';
import { transcriptHtml } from '../words/more';
import { type Body, headBubble } from './frame';
import { metaHtml } from './meta';
import { isUploading, uploadCover } from './upload';

export const videonote: Body<'videonote'> = (frame) => {
  const { view, message, own } = frame;
  const { url, duration } = message.media ?? {};
  // The fragment `#t=0.1` makes the browser show a frame from just after the start. The ring's
  // offset equals its dash length, so it begins empty.
  const inside = html`
    <span class="unseen">Видеосообщение</span><video src="${mediaUrl(url)}#t=0.1" preload="metadata" playsinline tabindex="-1"></video>
    <svg class="ring" viewBox="0 0 100 100" aria-hidden="true">
      <circle cx="50" cy="50" r="48" stroke-dasharray="${AROUND}" stroke-dashoffset="${AROUND}"/>
    </svg>
    <span class="m-chip">${icon('speaker', 13)} <span data-time>${dur(duration)}</span></span>`;
  const said = transcriptHtml(view, message);
  return {
    look: 'clean',
    content: html`${(message.reply_to || message.forward_from || message.new_key) && headBubble(frame)}${
      message.pending
        ? html`<div class="m-note">${inside}${isUploading(message) && uploadCover()}</div>`
        : html`<button class="m-note" data-act="note">${inside}</button>`
    }${said && html`<div class="bubble m-below">${said}</div>`}${metaHtml(view, message, own, 'below')}`,
  };
};
