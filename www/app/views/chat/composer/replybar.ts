import type { Message, ReplyRef } from '#common/types';
import type { ChatView } from '../view';
import { renderBar } from './bar';
import { keepDraft } from './drafts';
import { focusComposer, setText } from './field';
import type { Answering } from './writing';

export function setReply(view: ChatView, message: Message, quote: string | null = null): void {
  if (view.writing.editing) endEdit(view);
  view.writing.answered = { reply: message, quote };
  renderBar(view);
  keepDraft(view);
  focusComposer(view);
}

/** Ends the reply and returns it, for the message that is being sent. */
export function takeReply(view: ChatView): Answering {
  const taken = view.writing.takeReply();
  renderBar(view);
  keepDraft(view);
  return taken;
}

/** The answered message in the form that the row of the answer shows. */
export const refTo = (reply: Message | null, quote: string | null = null): ReplyRef | null =>
  reply && { id: reply.id as number, sender_name: reply.sender?.name, type: reply.type, text: reply.text, media: reply.media, quote };

/** Starts to edit a message of the user. An edit that was interrupted goes on with its changed `text`, begun `from` the old one. */
export function setEdit(view: ChatView, message: Message, text = message.text ?? '', from = message.text ?? ''): void {
  view.writing.edit(message, from);
  renderBar(view);
  setText(view, text);
  focusComposer(view);
}

/** Ends an edit and brings the draft back. */
export function endEdit(view: ChatView): void {
  view.writing.endEdit();
  renderBar(view);
  setText(view, view.writing.draft);
}

/** Follows a change of the message in the bar. The text of a running edit is replaced only if the user hasn't touched it. */
export function followMessage(view: ChatView, message: Message): void {
  const { writing } = view;
  const isLeft = writing.editing?.id === message.id && view.ta?.value === writing.editedFrom;
  if (!writing.follow(message)) return;
  if (isLeft) writing.editedFrom = message.text ?? '';
  renderBar(view);
  if (isLeft) setText(view, writing.editedFrom);
}

/** Removes a deleted message from the bar. If it was being edited, the changed text stays, below the draft. */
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
