import type { Message } from '#core/types';
import type { ChatView } from '../view';
import { setEdit } from './replybar';
import type { Writing } from './writing';

interface Begun extends Pick<Writing, 'files' | 'options'> {
  /** One of the user's own messages, and its new words. */
  edit?: [Message, string];
}

/** What was begun in conversations that are closed, besides the drafts. A look into another chat costs nobody their work. */
const begun = new Map<string, Begun>();

/** Takes up the files and the edit that were left here, and keeps them when this conversation is left. */
export function takeUp(view: ChatView, field: HTMLTextAreaElement): void {
  const { id, topicId, writing, signal } = view;
  const key = `${id} ${topicId}`;
  const left = begun.get(key);
  begun.delete(key);
  if (left) {
    writing.setOptions(left.options);
    writing.addFiles(left.files);
    const [message, words] = left.edit ?? [];
    // It may have been changed elsewhere meanwhile.
    if (message) setEdit(view, view.message(message.id as number) ?? message, words);
  }
  signal.addEventListener('abort', () => {
    const { editing, files, options } = writing;
    const changed = editing && field.value !== editing.text;
    if (files.length || changed) begun.set(key, { files, options, edit: changed ? [editing, field.value] : undefined });
  });
}
