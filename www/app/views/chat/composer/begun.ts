import type { Message } from '#common/types';
import { ls } from '#core/ls';
import type { ChatView } from '../view';
import { placeIn } from './drafts';
import { setEdit } from './replybar';
import type { Writing } from './writing';

/** One of the user's own messages, what it said when they began, and its new words. */
interface Edit {
  message: Message;
  from: string;
  text: string;
}

/** Files that wait in conversations that are closed. A look into another chat costs nobody their work. */
const begun = new Map<string, Pick<Writing, 'files' | 'options'>>();

/** Takes up the files and the edit that were left here, and keeps them when this conversation is left. */
export function takeUp(view: ChatView, field: HTMLTextAreaElement): void {
  const { writing, signal } = view;
  const place = placeIn(view);
  const left = begun.get(place);
  begun.delete(place);
  if (left) {
    writing.setOptions(left.options);
    writing.addFiles(left.files);
  }
  signal.addEventListener('abort', () => {
    const { files, options } = writing;
    if (files.length) begun.set(place, { files, options });
  });

  // The page may end at any moment. What begins like drafts goes with its account as they do.
  const key = `draft_edit_${place}`;
  let kept = false;
  field.addEventListener('input', () => {
    const { editing } = writing;
    const changed = !!editing && field.value !== writing.editedFrom;
    if (changed) ls.set(key, { message: editing, from: writing.editedFrom, text: field.value });
    // Another tab may keep one of its own.
    else if (kept) ls.del(key);
    kept = changed;
  });
  const edit = ls.get<Edit | null>(key);
  if (edit?.message?.id && !writing.editing) setEdit(view, view.message(edit.message.id) ?? edit.message, edit.text, edit.from);
}
