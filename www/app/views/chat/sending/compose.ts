import type { MediaOf, MessageType, NewChecklist, NewPoll } from '#common/types';
import { after } from '#core/async';
import { postToChat } from '#core/chats/opentopics';
import { inLine } from '#core/messages/outbox';
import { resender } from '#core/net/resend';
import { busy } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { $, $$, type Html, html } from '#kit/html';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import type { ChatView } from '../view';

type Sent<T extends MessageType> = T extends 'poll' ? NewPoll : T extends 'checklist' ? NewChecklist : NonNullable<MediaOf[T]>;

interface Dialog<T extends MessageType> {
  title: string;
  send: string;
  body: Html;
  /** Returns the message's media from the sheet's element, or a text that says what is missing. */
  collect: (el: HTMLElement) => Sent<T> | string;
}

/**
 * Opens a sheet that puts a message together, as a poll. It closes only after the service has the message, so that nothing typed is
 * lost.
 */
export function compose<T extends MessageType>({ id }: ChatView, type: T, { title, send, body, collect }: Dialog<T>): HTMLElement {
  const { el, close, signal } = sheet({
    title,
    full: true,
    body,
    foot: html`<button class="btn primary wide">${send}</button>`,
    mayLeave() {
      const begun = $$<HTMLInputElement>('input, textarea', el).some(({ value }) => value.trim());
      return begun ? confirmDlg('Закрыть без отправки?', 'Введённое не сохранится.', 'Закрыть', true).then((agreed) => !!agreed) : null;
    },
  });
  const resend = resender();
  const button = $('.sheet-foot > .btn', el)!;
  button.addEventListener('click', () => {
    const media = collect(el);
    if (typeof media === 'string') return void toast(media);
    void busy(button, async () => {
      await resend(media, (key) => inLine(id, () => postToChat(id, { type, media, key })));
      close();
    });
  });
  // Focusing the field earlier would disturb the sheet's opening animation. The user may have tapped another field meanwhile.
  after(300, () => !$(':focus', el) && $('input', el)?.focus({ preventScroll: true }), signal);
  return el;
}
