/** Replaces a part of a field, by default the selected one, as if the user had typed it. */
export function typeOver(
  field: HTMLTextAreaElement | HTMLInputElement,
  text: string,
  from = field.selectionStart ?? 0,
  to = field.selectionEnd ?? 0,
): void {
  // `execCommand` keeps the change in the browser's undo history, but works only in the focused field.
  if (document.activeElement === field) {
    field.setSelectionRange(from, to);
    if (document.execCommand('insertText', false, text)) return;
  }
  field.setRangeText(text, from, to, 'end');
  field.dispatchEvent(new Event('input', { bubbles: true }));
}
