/** As in other programs, a cell with a tab or line break is quoted, and quotes inside it are doubled. */
const quoted = (text: string): string => (/[\t\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text);
const PIECE = /"((?:[^"]|"")*)"(?![^\t\n])|[^\t\n]*/y;

function unquoted(piece: string, inside: string | undefined): string {
  return inside !== undefined && /[\t\n]/.test(inside) ? inside.replaceAll('""', '"') : piece;
}

/** The text of a copied table, given by rows. */
export const tableText = (lines: readonly (readonly string[])[]): string => lines.map((cells) => cells.map(quoted).join('\t')).join('\n');

/** Reads a copied table into rows. */
export function readTable(text: string): string[][] {
  const lines: string[][] = [[]];
  for (let at = 0; at <= text.length; at = PIECE.lastIndex + 1) {
    PIECE.lastIndex = at;
    const [piece, inside] = PIECE.exec(text)!;
    lines.at(-1)!.push(unquoted(piece, inside));
    if (text[PIECE.lastIndex] === '\n') lines.push([]);
  }
  // A final line break doesn't start another row.
  if (lines.length > 1 && lines.at(-1)!.join('') === '' && lines.at(-1)!.length === 1) lines.pop();
  return lines;
}

/**
 * The copied text with "
 * " as line breaks. Some programs copy a table only as HTML.
 */
export function copiedText(data: DataTransfer | null): string {
  const text = data?.getData('text/plain') ?? '';
  if (text) return text.replaceAll('\r', '');
  const page = new DOMParser().parseFromString(data?.getData('text/html') ?? '', 'text/html');
  const lines = [...page.querySelectorAll('tr')].map((row) => [...row.cells].map((cell) => cell.textContent.trim()));
  return lines.length ? tableText(lines) : page.body.textContent.trim();
}
