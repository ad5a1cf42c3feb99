import { isLineStart, LINE, lineAt, retag } from './lines';
import { entryOf, indentEntries, leaveLists, outdentEntries } from './lists';

export type LineStyle = 'p' | 'h1' | 'h2' | 'h3' | 'blockquote';

/** One step of indentation in pixels: half an inch in the file. */
const STEP = 48;

/** Removes a line from its quotation, which is split into two. */
function leaveQuote(line: HTMLElement): void {
  const quote = line.closest('blockquote');
  if (!quote) return;
  let top: Element = line;
  while (top.parentElement !== quote) top = top.parentElement!;
  const rest = quote.cloneNode() as HTMLElement;
  while (top.nextSibling) rest.append(top.nextSibling);
  quote.after(top, ...(rest.childElementCount ? [rest] : []));
  if (!quote.childElementCount) quote.remove();
}

export function setStyle(lines: readonly HTMLElement[], style: LineStyle): void {
  for (const entry of lines) {
    const line = leaveLists(entry);
    leaveQuote(line);
    // A list item may contain only a table.
    if (!line.matches(LINE)) continue;
    if (style !== 'blockquote') retag(line, style);
    else {
      const quote = document.createElement('blockquote');
      line.replaceWith(quote);
      quote.append(retag(line, 'p'));
    }
  }
}

export function align(lines: readonly HTMLElement[], side: string): void {
  for (const line of lines) line.style.textAlign = side === 'left' ? '' : side;
  dropEmptyStyles(lines);
}

const plain = (lines: readonly HTMLElement[]): HTMLElement[] => lines.filter((line) => !entryOf(line));
const indentOf = (line: HTMLElement): number => Number.parseInt(line.style.marginLeft, 10) || 0;

export function indent(lines: readonly HTMLElement[]): void {
  indentEntries(lines);
  for (const line of plain(lines)) line.style.marginLeft = `${indentOf(line) + STEP}px`;
}

export function outdent(lines: readonly HTMLElement[]): void {
  const others = plain(lines);
  outdentEntries(lines);
  for (const line of others) {
    const left = indentOf(line) - STEP;
    line.style.marginLeft = left > 0 ? `${left}px` : '';
  }
  dropEmptyStyles(others);
}

const dropEmptyStyles = (lines: readonly HTMLElement[]): void => {
  for (const line of lines) if (!line.getAttribute('style')) line.removeAttribute('style');
};

/**
 * Handles Backspace at the beginning of a line: it first removes the bullet or number, the quotation or the
 * indentation. False when there is none of these.
 */
export function stripLine(surface: HTMLElement): boolean {
  const { anchorNode, anchorOffset, isCollapsed } = getSelection()!;
  const line = anchorNode && lineAt(surface, anchorNode);
  if (!isCollapsed || !line || !isLineStart(line, anchorNode, anchorOffset)) return false;
  if (!entryOf(line) && !line.closest('blockquote') && !indentOf(line) && !line.dataset.number) return false;
  if (!entryOf(line) && line.dataset.number) delete line.dataset.number;
  else if (line.closest('blockquote')) leaveQuote(line);
  else outdent([line]);
  return true;
}
