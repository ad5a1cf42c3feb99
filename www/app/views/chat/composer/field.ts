import { ls } from '#core/ls';
import { isField } from '#kit/focus';
import { fill } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { overlayStack } from '#kit/overlays';
import type { ChatView } from '../view';

/** Puts a text into the field as if it had been typed. */
export function setText(view: ChatView, text: string): void {
  const field = view.$<HTMLTextAreaElement>('.composer textarea');
  if (!field) return;
  field.value = text;
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

/** Whether there is something to send. */
export const hasContent = (view: ChatView): boolean => !!view.ta?.value.trim() || !!view.writing.editing || !!view.writing.files.length;

export type RecordingKind = 'voice' | 'video';

export const canRecord = 'MediaRecorder' in window;

/** What holding the empty button records. */
export const recordingKind = (): RecordingKind => (ls.get('recmode') === 'video' ? 'video' : 'voice');

export const switchKind = (): void => ls.set('recmode', recordingKind() === 'voice' ? 'video' : 'voice');

/** What the send button shows and is called. */
export function paintBtn(button: HTMLElement, sign: IconName, label: string): void {
  if (button.ariaLabel === label) return;
  button.ariaLabel = label;
  fill(button, icon(sign));
}

/** Repaints the send button. A recording paints it by itself. */
export function updateBtn(view: ChatView): void {
  const button = view.$('.composer > .send');
  if (!button || view.writing.recording) return;
  const ready = hasContent(view);
  button.classList.toggle('ready', ready);
  button.setAttribute('aria-disabled', String(!ready && !canRecord));
  if (ready || !canRecord) paintBtn(button, 'send', 'Отправить');
  else if (recordingKind() === 'voice') paintBtn(button, 'mic', 'Записать голосовое');
  else paintBtn(button, 'videoNote', 'Записать видеосообщение');
}

/**
 * Focuses the field, unless the user has left the conversation or writes elsewhere. `from` is where they were when they chose
 * to write here.
 */
export function focusComposer(view: ChatView, from?: Element | null): void {
  const field = view.ta;
  const focused = document.activeElement;
  if (!field?.isConnected || field === focused || !view.isOpen || overlayStack.length) return;
  if (focused !== from && isField(focused)) return;
  field.focus({ preventScroll: true });
  field.setSelectionRange(field.value.length, field.value.length);
}

/** Holds the focus in the field across a send, so that the on-screen keyboard stays. */
export function keepComposerFocus(view: ChatView): void {
  const field = view.ta;
  if (!field?.isConnected) return;
  // A keyboard that is folded up stays so.
  if (document.activeElement !== field && matchMedia('(pointer: coarse)').matches) return;
  field.focus({ preventScroll: true });
  const hold = () => focusComposer(view);
  requestAnimationFrame(hold);
  setTimeout(hold, 60);
}
