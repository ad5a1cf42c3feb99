import type { ChatView } from '../view';
import { focusComposer, setText } from './field';
import { closeBar } from './replybar';

/** What stood in the field when a question to a bot took its place. */
const aside = new WeakMap<ChatView, string>();

/** Starts a question to a bot in the field, as if it had been typed. What stood there comes back afterwards. */
export function askBot(view: ChatView, bot: string, words = ''): void {
  if (!view.ta) return;
  if (view.writing.editing) closeBar(view);
  if (view.writing.draft.trim() && !aside.has(view)) aside.set(view, view.writing.draft);
  setText(view, `@${bot} ${words}`);
  focusComposer(view);
}

/** Gives the words back that a question had pushed aside, once the field is empty. */
export function bringBack(view: ChatView): void {
  const words = aside.get(view);
  if (!words || view.writing.editing || view.ta?.value) return;
  aside.delete(view);
  setText(view, words);
}
