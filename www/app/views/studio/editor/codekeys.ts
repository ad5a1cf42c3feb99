import type { Sight } from './sight';
import { comment, type Edit, indent, newLine } from './typing';

/** The target of Page Up, Page Down, Ctrl+Home and Ctrl+End. */
function placeOf({ key, ctrlKey }: KeyboardEvent, from: number, field: HTMLTextAreaElement, view: Sight): number | undefined {
  if (ctrlKey && key === 'Home') return 0;
  if (ctrlKey && key === 'End') return field.textLength;
  if (ctrlKey || !/^Page(Up|Down)$/.test(key)) return undefined;
  const [line, column] = view.spot(from);
  const to = Math.min(view.starts.length - 1, Math.max(0, key === 'PageUp' ? line - view.page() : line + view.page()));
  return Math.min(view.starts[to] + column, (view.starts[to + 1] ?? field.textLength + 1) - 1);
}

/**
 * Moves the caret for these keys and returns its new position. Since the field is as high as its text, browsers would
 * take the whole text for one page, and some don't scroll to the caret.
 */
export function leap(event: KeyboardEvent, field: HTMLTextAreaElement, view: Sight): number | undefined {
  const { selectionStart, selectionEnd, selectionDirection } = field;
  const [still, moving] = selectionDirection === 'backward' ? [selectionEnd, selectionStart] : [selectionStart, selectionEnd];
  const to = event.altKey || event.metaKey ? undefined : placeOf(event, moving, field, view);
  if (to === undefined) return undefined;
  const anchor = event.shiftKey ? still : to;
  field.setSelectionRange(Math.min(anchor, to), Math.max(anchor, to), to < anchor ? 'backward' : 'forward');
  return to;
}

/** The change of the text that a key causes; undefined when the browser handles it. */
export function editOf(event: KeyboardEvent, { value, selectionStart, selectionEnd }: HTMLTextAreaElement): Edit | undefined {
  const control = event.ctrlKey || event.metaKey;
  if (event.isComposing || event.altKey) return undefined;
  if (event.key === 'Tab' && !control) return indent(value, selectionStart, selectionEnd, event.shiftKey);
  if (event.key === 'Enter' && !control) return newLine(value, selectionStart, selectionEnd);
  // With a Russian keyboard layout, this key types another character.
  if (control && (event.key === '/' || event.code === 'Slash')) return comment(value, selectionStart, selectionEnd);
  return undefined;
}
