import type { Message } from '#common/types';
import { ls } from '#core/ls';
import type { ChatView } from '../view';
import { placeIn } from './drafts';
import { setEdit } from './replybar';
import type { Writing } from './writing';

/** An unfinished edit: the user's message, its text when the edit began (`from`), and the new text. */
interface Edit {
  message: Message;
  from: string;
  text: string;
}

/** Unsent files of closed conversations, by place. They come back when the conversation opens again. */
const begun = new Map<string, Pick<Writing, 'files' | 'options'>>();

/** Restores the files and the edit that were left unfinished here, and keeps them again when the conversation closes. */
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

  // Saved with every key press, since the page may end at any moment. `accounts.ts` puts keys with `draft_` away when
  // another account signs in.
  const key = `draft_edit_${place}`;
  let kept = false;
  field.addEventListener('input', () => {
    const { editing } = writing;
    const changed = !!editing && field.value !== writing.editedFrom;
    if (changed) ls.set(key, { message: editing, from: writing.editedFrom, text: field.value });
    // Deleted only if this tab wrote it: another tab may be editing a message of the same chat.
    else if (kept) ls.del(key);
    kept = changed;
  });
  const edit = ls.get<Edit | null>(key);
  if (edit?.message?.id && !writing.editing) setEdit(view, view.message(edit.message.id) ?? edit.message, edit.text, edit.from);
}
