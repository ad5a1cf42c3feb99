import { ls } from '#core/ls';
import { isField } from '#kit/focus';
import { fill } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { overlayStack } from '#kit/overlays';
import type { ChatView } from '../view';

/** Sets the text and fires `input`, as if the user had typed it. */
export function setText(view: ChatView, text: string): void {
  const field = view.$<HTMLTextAreaElement>('.composer textarea');
  if (!field) return;
  field.value = text;
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

export const hasContent = (view: ChatView): boolean => !!view.ta?.value.trim() || !!view.writing.editing || !!view.writing.files.length;

export type RecordingKind = 'voice' | 'video';

export const canRecord = 'MediaRecorder' in window;

/** What holding the empty send button records. */
export const recordingKind = (): RecordingKind => (ls.get('recmode') === 'video' ? 'video' : 'voice');

export const switchKind = (): void => ls.set('recmode', recordingKind() === 'voice' ? 'video' : 'voice');

export function paintBtn(button: HTMLElement, sign: IconName, label: string): void {
  if (button.ariaLabel === label) return;
  button.ariaLabel = label;
  fill(button, icon(sign));
}

/** Draws the send button. During a recording the recorder does that. */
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
 * Focuses the text field, unless the conversation is covered or the user writes elsewhere. `from` had the focus when
 * the user chose this conversation, so it may lose it.
 */
export function focusComposer(view: ChatView, from?: Element | null): void {
  const field = view.ta;
  const focused = document.activeElement;
  if (!field?.isConnected || field === focused || !view.isOpen || overlayStack.length) return;
  if (focused !== from && isField(focused)) return;
  field.focus({ preventScroll: true });
  field.setSelectionRange(field.value.length, field.value.length);
}

/** Keeps the focus in the field while a message is sent, so that the on-screen keyboard doesn't close and open again. */
export function keepComposerFocus(view: ChatView): void {
  const field = view.ta;
  if (!field?.isConnected) return;
  // On phones this would open a keyboard that the user has closed.
  if (document.activeElement !== field && matchMedia('(pointer: coarse)').matches) return;
  field.focus({ preventScroll: true });
  const hold = () => focusComposer(view);
  requestAnimationFrame(hold);
  setTimeout(hold, 60);
}
