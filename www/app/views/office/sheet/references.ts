/** Whether a formula, as far as it is written, goes on with a value. */
const waits = (text: string): boolean => text.startsWith('=') && /[-+*/^&=<>(;:,]$/.test(text.trimEnd());

/** What was written into a field last. It is replaced as long as nothing else has been typed. */
const written = new WeakMap<Element, { text: string; start: number; end: number }>();

/**
 * If the user is writing a formula that waits for a value, a function that writes the name of cells there.
 * Called again, it replaces what it wrote before.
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
