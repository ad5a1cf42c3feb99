import type { Cell } from '#office/book';
import { keepsDigits, readNumber } from '#office/xlsx';

/** What a cell holds, as one edits it. */
export const editText = (cell: Cell | undefined): string => (cell?.f ? `=${cell.f}` : String(cell?.v ?? ''));

/** What a cell holds once a text has been typed into it. Its look stays, what its file had written for it goes. */
export function withText({ b, bg }: Cell = {}, text: string): Cell {
  if (text.startsWith('=') && text.length > 1) return { f: text.slice(1), b, bg };
  return { v: text.trim() ? (typedNumber(text) ?? text) : undefined, b, bg };
}

/** "1 234,5" → 1234.5. What would lose something as a number stays a text: "007", or the twenty digits of an account. */
function typedNumber(typed: string): number | undefined {
  const text = typed.replace(/\s/g, '').replace(',', '.');
  if (!/^(?!0\d)-?\d+(?:\.\d+)?(?:e[+-]?\d+)?$/i.test(text)) return undefined;
  const number = readNumber(text);
  return number !== undefined && keepsDigits(text, number) ? number : undefined;
}
