/** Programs put a cell into quotes that holds a tab or a line break, and double the quotes inside. */
const quoted = (text: string): string => (/[\t\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text);
const PIECE = /"((?:[^"]|"")*)"(?![^\t\n])|[^\t\n]*/y;

function unquoted(piece: string, inside: string | undefined): string {
  return inside !== undefined && /[\t\n]/.test(inside) ? inside.replaceAll('""', '"') : piece;
}

/** A table as programs copy it: its lines, each with its cells. */
export const tableText = (lines: readonly (readonly string[])[]): string => lines.map((cells) => cells.map(quoted).join('\t')).join('\n');

/** The lines of a copied table, each with its cells. */
export function readTable(text: string): string[][] {
  const lines: string[][] = [[]];
  for (let at = 0; at <= text.length; at = PIECE.lastIndex + 1) {
    PIECE.lastIndex = at;
    const [piece, inside] = PIECE.exec(text)!;
    lines.at(-1)!.push(unquoted(piece, inside));
    if (text[PIECE.lastIndex] === '\n') lines.push([]);
  }
  // A line break at the end begins no further line.
  if (lines.length > 1 && lines.at(-1)!.join('') === '' && lines.at(-1)!.length === 1) lines.pop();
  return lines;
}

/** What somebody has copied, with line breaks of one kind. Some programs give a table in HTML alone. */
export function copiedText(data: DataTransfer | null): string {
  const text = data?.getData('text/plain') ?? '';
  if (text) return text.replaceAll('\r', '');
  const page = new DOMParser().parseFromString(data?.getData('text/html') ?? '', 'text/html');
  const lines = [...page.querySelectorAll('tr')].map((row) => [...row.cells].map((cell) => cell.textContent.trim()));
  return lines.length ? tableText(lines) : page.body.textContent.trim();
}
