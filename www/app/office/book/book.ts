import type { ZipEntry } from '#common/zip';
import type { Encoding } from '../decode';
import type { CellPlace } from './address';
import { Cells } from './cells';
import type { Area, Move } from './moves';

/** An open spreadsheet. It always has at least one sheet. */
export interface Book {
  sheets: BookSheet[];
  /** The parts of the workbook that it was read from. All that isn't shown here goes back as it stands there. */
  file?: ReadonlyMap<string, ZipEntry>;
  /** The cells that its file gives names to, in small letters: "цены", "товары[цена]", and "товары[цена]@" for that of a formula's own row. */
  names?: ReadonlyMap<string, string>;
  /** Whether the file has programs of its own: its ending tells so. */
  macros?: boolean;
  /** How the text was written that it was read from. */
  csv?: CsvForm;
  /** What the numbers of its days lack to the usual ones: some programs begin to count in 1904. */
  days?: number;
}

/** The way in which a text file holds a table. */
export interface CsvForm {
  separator: string;
  lineEnd: string;
  /** Whether the last line has such an end, too. */
  endsLine: boolean;
  /** Whether texts, and numbers, stand in quotes that don't need them. */
  quotesTexts: boolean;
  quotesNumbers: boolean;
  /** Whether fractions have a comma. */
  comma: boolean;
  encoding: Encoding;
}

/** A sheet as its file has it. */
interface SheetPart {
  readonly path: string;
  readonly name: string;
  /** Where its tables are that have names of their own. */
  readonly tables: Area[];
  drawn: readonly Drawn[];
  /** Whether it is a single chart: its part of the file has no room for cells. */
  isChart?: boolean;
}

/** A point over a cell, by shares of its width and height. */
export interface Corner extends CellPlace {
  x: number;
  y: number;
}

/** Something that lies over the cells in the file, as a chart or picture does. */
export interface Drawn {
  /** Its kind, in words. */
  what: string;
  /** The text that is written on it. */
  words: string;
  from: Corner;
  to: Corner;
}

export interface BookSheet {
  name: string;
  /** How its file keeps it from view. One that is "veryHidden" only programs can bring back. */
  hidden?: 'hidden' | 'veryHidden';
  cells: Cells;
  /** Widths in whole pixels by column index; a column without an entry has the default width. */
  colW: Map<number, number>;
  /** The columns that the file hides. They are shown here, but not on paper. */
  hiddenColumns: ReadonlyMap<number, true>;
  /** Merged cells. */
  merges: readonly Area[];
  /** Where the sheet is in the book's file, and its name there. */
  part?: SheetPart;
  /** How rows and columns have moved since the file was read: all in it that refers to them has to follow. */
  moves: Move[];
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
  /** 1 when that result is an old one: something that the formula hangs on has changed since. */
  readonly old?: 1;
  /** The value as its text file spells it, quotes and all. Written back like that until somebody edits the cell. */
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
  /** How numbers are shown, as files spell it: "dd.mm.yyyy", "0%". */
  readonly format?: string;
  /** The number of its whole look in its file, borders and all. */
  readonly s?: number;
  /** Where it begins in its part of the file, until somebody edits its content. */
  readonly at?: number;
}

/** A cell's look without its content. */
export const lookOf = ({ b, bg, format, s }: Cell = {}): Cell => ({ b, bg, format, s });

export const newSheet = (name = 'Лист1'): BookSheet => ({
  name,
  cells: new Cells(),
  colW: new Map(),
  hiddenColumns: new Map(),
  merges: [],
  moves: [],
});

export const newBook = (): Book => ({ sheets: [newSheet()] });
