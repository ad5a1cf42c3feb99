/** Whether an unfinished formula needs a value next. */
const waits = (text: string): boolean => text.startsWith('=') && /[-+*/^&=<>(;:,]$/.test(text.trimEnd());

/** The last address written into a field. The next one replaces it, unless the user has typed since. */
const written = new WeakMap<Element, { text: string; start: number; end: number }>();

/**
 * For a field with a formula that needs a value next, returns a function that writes the address of cells there.
 * Calling that again replaces the previous address.
 */
export function referenceWriter(field: Element | null): ((name: string) => void) | null {
  if (!(field instanceof HTMLTextAreaElement) || !field.matches('.of-cin, .of-fin')) return null;
  const { value, selectionStart, selectionEnd } = field;
  const last = written.get(field);
  const again = last?.text === value && last.end === selectionEnd;
  if (!again && !waits(value.slice(0, selectionStart))) return null;
  const start = again ? last.start : selectionStart;
  let end = selectionEnd;
  return (name) => {
    field.setRangeText(name, start, end, 'end');
    end = start + name.length;
    written.set(field, { text: field.value, start, end });
  };
}
