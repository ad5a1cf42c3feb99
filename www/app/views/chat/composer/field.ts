import { overlayStack } from '#kit/overlays';
import { stack } from '#kit/pages';
import type { ChatView } from '../view';

/** Puts a text into the field as if it had been typed. */
export function setText(view: ChatView, text: string): void {
  const field = view.$<HTMLTextAreaElement>('.composer textarea');
  if (!field) return;
  field.value = text;
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

/** Repaints the send button. */
export function updateBtn(view: ChatView): void {
  const ready = !!view.ta?.value.trim() || !!view.editing || !!view.att.length;
  const button = view.$('.composer > .send');
  button?.classList.toggle('ready', ready);
  button?.setAttribute('aria-disabled', String(!ready));
}

/** Focuses the field when nothing else should have the focus. */
export function focusComposer(view: ChatView): void {
  const field = view.ta;
  const focused = document.activeElement;
  if (!field?.isConnected || field === focused || stack.at(-1) !== view.entry || overlayStack.length) return;
  if (focused?.matches('input, textarea, [contenteditable]') && !focused.closest('.tabs')) return;
  field.focus({ preventScroll: true });
  field.setSelectionRange(field.value.length, field.value.length);
}

/** Holds the focus in the field across a send, so that the on-screen keyboard stays. */
export function keepComposerFocus(view: ChatView): void {
  const field = view.ta;
  if (!field?.isConnected) return;
  // A keyboard that is folded up stays so.
  if (document.activeElement !== field && matchMedia('(pointer: coarse)').matches) return;
  const hold = () => field.focus({ preventScroll: true });
  hold();
  requestAnimationFrame(hold);
  setTimeout(hold, 60);
}
