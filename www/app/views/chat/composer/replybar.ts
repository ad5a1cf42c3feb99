import { previewText } from '#core/preview';
import type { Message, ReplyRef } from '#core/types';
import { fill, html } from '#kit/html';
import { icon } from '#kit/icons';
import type { ChatView } from '../view';
import { focusComposer, setText } from './field';

/** The reply that an edit put aside. */
const aside = new WeakMap<ChatView, Pick<ChatView, 'reply' | 'quote'>>();

/** Draws what the text is about: the message that it answers, or the one that it changes. */
export function renderBar(view: ChatView): void {
  const bar = view.$('.c-bar');
  const about = view.editing ?? view.reply;
  if (!bar) return;
  bar.hidden = !about;
  if (!about) return;
  const name = about.sender?.name ?? view.chat.title;
  const title = view.editing ? 'Редактирование' : view.quote ? `Цитата · ${name}` : name;
  fill(
    bar,
    html`${icon(view.editing ? 'edit' : view.quote ? 'quote' : 'reply')}
      <span class="grow"><b>${title}</b> <span>${view.quote ?? previewText(about)}</span></span>
      <button class="icon-btn" data-act="unbar" aria-label="Закрыть">${icon('close', 20)}</button>`,
  );
}

/** Starts a reply; with a quote, to that excerpt. */
export function setReply(view: ChatView, message: Message, quote: string | null = null): void {
  if (view.editing) endEdit(view);
  Object.assign(view, { reply: message, quote });
  renderBar(view);
  focusComposer(view);
}

/** Gives the reply to the message that goes out now. */
export function takeReply(view: ChatView): Pick<ChatView, 'reply' | 'quote'> {
  const { reply, quote } = view;
  Object.assign(view, { reply: null, quote: null });
  renderBar(view);
  return { reply, quote };
}

/** The message answered, as the row of the answer shows it. */
export const refTo = (reply: Message | null, quote: string | null = null): ReplyRef | null =>
  reply && { id: reply.id as number, sender_name: reply.sender?.name, type: reply.type, text: reply.text, media: reply.media, quote };

/** Starts editing one of the user's own messages, with another text than its own where that one was refused. */
export function setEdit(view: ChatView, message: Message, text = message.text ?? ''): void {
  if (!view.editing) aside.set(view, { reply: view.reply, quote: view.quote });
  Object.assign(view, { editing: message, reply: null, quote: null });
  renderBar(view);
  setText(view, text);
  focusComposer(view);
}

/** Ends an edit: what was typed before it comes back. */
export function endEdit(view: ChatView): void {
  Object.assign(view, { editing: null, reply: null, quote: null }, aside.get(view));
  renderBar(view);
  setText(view, view.draft);
}

/** The message that the bar shows was changed. The words of a running edit stay as they are typed. */
export function followMessage(view: ChatView, message: Message): void {
  if (view.reply?.id === message.id) view.reply = message;
  else if (view.editing?.id === message.id) view.editing = message;
  else return;
  renderBar(view);
}

/** A message is gone, and with it what the bar says of it. Words that were changed stay in the field, after those of the draft. */
export function forgetMessage(view: ChatView, id: number): void {
  const { reply, editing } = view;
  if (reply?.id === id) takeReply(view);
  if (aside.get(view)?.reply?.id === id) aside.delete(view);
  if (editing?.id !== id) return;
  const words = view.ta?.value.trim() ?? '';
  endEdit(view);
  if (words && words !== editing.text) setText(view, view.draft.trim() ? `${view.draft}\n${words}` : words);
}

export function closeBar(view: ChatView): void {
  if (view.editing) endEdit(view);
  else takeReply(view);
  focusComposer(view);
}
