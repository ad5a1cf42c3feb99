import type { Message, ReplyRef } from '#common/types';
import type { ChatView } from '../view';
import { renderBar } from './bar';
import { keepDraft } from './drafts';
import { focusComposer, setText } from './field';
import type { Answering } from './writing';

/** Starts a reply; with a quote, to that excerpt. */
export function setReply(view: ChatView, message: Message, quote: string | null = null): void {
  if (view.writing.editing) endEdit(view);
  view.writing.answered = { reply: message, quote };
  renderBar(view);
  keepDraft(view);
  focusComposer(view);
}

/** Gives the reply to the message that goes out now. */
export function takeReply(view: ChatView): Answering {
  const taken = view.writing.takeReply();
  renderBar(view);
  keepDraft(view);
  return taken;
}

/** The message answered, as the row of the answer shows it. */
export const refTo = (reply: Message | null, quote: string | null = null): ReplyRef | null =>
  reply && { id: reply.id as number, sender_name: reply.sender?.name, type: reply.type, text: reply.text, media: reply.media, quote };

/** Starts editing one of the user's own messages, or goes on: with another text than its own, made from what it said then. */
export function setEdit(view: ChatView, message: Message, text = message.text ?? '', from = message.text ?? ''): void {
  view.writing.edit(message, from);
  renderBar(view);
  setText(view, text);
  focusComposer(view);
}

/** Ends an edit: what was typed before it comes back. */
export function endEdit(view: ChatView): void {
  view.writing.endEdit();
  renderBar(view);
  setText(view, view.writing.draft);
}

/** The message that the bar shows was changed. The words of a running edit stay where the user has touched them. */
export function followMessage(view: ChatView, message: Message): void {
  const { writing } = view;
  const isLeft = writing.editing?.id === message.id && view.ta?.value === writing.editedFrom;
  if (!writing.follow(message)) return;
  if (isLeft) writing.editedFrom = message.text ?? '';
  renderBar(view);
  if (isLeft) setText(view, writing.editedFrom);
}

/** A message is gone, and with it what the bar says of it. Words that were changed stay in the field, after those of the draft. */
export function forgetMessage(view: ChatView, id: number): void {
  const { editing } = view.writing;
  view.writing.dropReply(id);
  renderBar(view);
  keepDraft(view);
  if (editing?.id !== id) return;
  const words = view.ta?.value.trim() ?? '';
  endEdit(view);
  if (words && words !== editing.text) setText(view, view.writing.draft.trim() ? `${view.writing.draft}\n${words}` : words);
}

export function closeBar(view: ChatView): void {
  if (view.writing.editing) endEdit(view);
  else takeReply(view);
  focusComposer(view);
}
