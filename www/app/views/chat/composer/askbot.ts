import type { ChatView } from '../view';
import { focusComposer, setText } from './field';
import { closeBar } from './replybar';

/** The draft that a question to a bot has pushed out of the field. */
const aside = new WeakMap<ChatView, string>();

/** Writes a question to a bot into the field, as if the user had typed it. The draft comes back after the question is sent. */
export function askBot(view: ChatView, bot: string, words = ''): void {
  if (!view.ta) return;
  if (view.writing.editing) closeBar(view);
  if (view.writing.draft.trim() && !aside.has(view)) aside.set(view, view.writing.draft);
  setText(view, `@${bot} ${words}`);
  focusComposer(view);
}

/** Puts the pushed-out draft back, once the field is empty. */
export function bringBack(view: ChatView): void {
  const words = aside.get(view);
  if (!words || view.writing.editing || view.ta?.value) return;
  aside.delete(view);
  setText(view, words);
}
