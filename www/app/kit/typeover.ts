/** Writes over a part of a field, the selected one unless told otherwise, as if it had been typed. */
export function typeOver(
  field: HTMLTextAreaElement | HTMLInputElement,
  text: string,
  from = field.selectionStart ?? 0,
  to = field.selectionEnd ?? 0,
): void {
  // A field in use lets the user take it back.
  if (document.activeElement === field) {
    field.setSelectionRange(from, to);
    if (document.execCommand('insertText', false, text)) return;
  }
  field.setRangeText(text, from, to, 'end');
  field.dispatchEvent(new Event('input', { bubbles: true }));
}
