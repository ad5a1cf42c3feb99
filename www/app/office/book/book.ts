import { Cells } from './cells';

/** An open spreadsheet. It always has at least one sheet. */
export interface Book {
  sheets: BookSheet[];
}

export interface BookSheet {
  name: string;
  /** How its file keeps it from view. One that is "veryHidden" only programs can bring back. */
  hidden?: 'hidden' | 'veryHidden';
  cells: Cells;
  /** Widths in whole pixels by column index; a column without an entry has the default width. */
  colW: Map<number, number>;
  /** Merged ranges as their file spells them ("A1:C1"). */
  merges: string[];
  /** Rows that scrolling has added to the drawn grid. Never saved. */
  __extra?: number;
}

/**
 * What a cell holds. A record is never changed in place: `Cells.put` takes a new one,
 * so that whoever computes from the sheet learns of it.
 */
export interface Cell {
  /** A number or a text that isn't empty. Beside a formula it is the result that the file had kept. */
  readonly v?: number | string;
  /** The value as its file spells it, where the number alone would lose that: "1,50". Written back like that until somebody edits the cell. */
  readonly fileV?: string;
  /** The formula without its "=". */
  readonly f?: string;
  /** The formula as its file spells it, written back like that until somebody edits the cell. */
  readonly fileF?: string;
  /** The range of an array formula, as its file spells it. */
  readonly fileArray?: string;
  /** 1 when bold. */
  readonly b?: 1;
  /** The fill, "#rrggbb". */
  readonly bg?: string;
}

export const newSheet = (name = 'Лист1'): BookSheet => ({ name, cells: new Cells(), colW: new Map(), merges: [] });

export const newBook = (): Book => ({ sheets: [newSheet()] });
