import type { ZipEntry } from '#common/zip';
import type { Encoding } from '../decode';
import type { CellPlace } from './address';
import { Cells } from './cells';
import type { Area, Move } from './moves';

/** An open spreadsheet, with at least one sheet. */
export interface Book {
  sheets: BookSheet[];
  /** The parts of the workbook that it was read from. Parts that aren't shown here are saved unchanged. */
  file?: ReadonlyMap<string, ZipEntry>;
  /**
   * The names that the file gives to cells, in lower case: "цены", "товары[цена]", and "товары[цена]@" for the cell in the formula's own
   * row.
   */
  names?: ReadonlyMap<string, string>;
  /** Whether the file has macros, which its extension must tell. */
  macros?: boolean;
  /** The form of the CSV file that it was read from. */
  csv?: CsvForm;
  /** The number of days to add to dates in the file: some programs count from 1904. */
  days?: number;
}

/** How a CSV file is written. */
export interface CsvForm {
  separator: string;
  lineEnd: string;
  /** Whether the last line ends with a line break, too. */
  endsLine: boolean;
  /** Whether texts, or numbers, are in quotes that they don't need. */
  quotesTexts: boolean;
  quotesNumbers: boolean;
  /** Whether decimals have a comma. */
  comma: boolean;
  encoding: Encoding;
}

/** A sheet's part of the file. */
interface SheetPart {
  readonly path: string;
  readonly name: string;
  /** The areas of named tables. */
  readonly tables: Area[];
  drawn: readonly Drawn[];
  notes: readonly Note[];
  /** The cells that are links. */
  readonly links: Area[];
  /** Whether the sheet is a single chart, which has no cells. */
  isChart?: boolean;
}

/** What somebody has noted on a cell. */
export interface Note {
  /** The cell, as the file has it. */
  area: Area;
  text: string;
}

/** A point over a cell, in fractions of its width and height. */
export interface Corner extends CellPlace {
  x: number;
  y: number;
}

/** A chart, picture or the like that lies over the cells. */
export interface Drawn {
  /** Its kind in Russian. */
  what: string;
  /** The text on it. */
  words: string;
  from: Corner;
  to: Corner;
}

export interface BookSheet {
  name: string;
  /** How the file hides the sheet. Only macros can show a "veryHidden" one. */
  hidden?: 'hidden' | 'veryHidden';
  cells: Cells;
  /** The widths of columns in pixels. Columns without an entry have the default width. */
  colW: Map<number, number>;
  /** Columns that the file hides. They are shown here, but not printed. */
  hiddenColumns: ReadonlyMap<number, true>;
  merges: readonly Area[];
  /** The sheet's part of the file, and its name there. */
  part?: SheetPart;
  /** All moves of rows and columns since the file was read. References in the file have to follow them. */
  moves: Move[];
  /** Rows that scrolling has added to the grid. Never saved. */
  __extra?: number;
}

/** The content of a cell. Records never change: `Cells.put` takes a new one, so that formulas notice. */
export interface Cell {
  /** A number, or a text that isn't empty. Beside a formula, it is the result from the file. */
  readonly v?: number | string;
  /** 1 when that result is out of date, because something that the formula depends on has changed. */
  readonly old?: 1;
  /** The value as the CSV file has it, with quotes. It is written back unchanged until the cell is edited. */
  readonly fileV?: string;
  readonly f?: string;
  /** The formula as the file has it. It is written back unchanged until the cell is edited. */
  readonly fileF?: string;
  /** The range of an array formula, as the file has it. */
  readonly fileArray?: string;
  readonly b?: 1;
  /** The background, "#rrggbb". */
  readonly bg?: string;
  /** The number format, as files have it: "dd.mm.yyyy", "0%". */
  readonly format?: string;
  /** The number of the cell's style in the file. */
  readonly s?: number;
  /** Where the cell begins in its part of the file, until its content is edited. */
  readonly at?: number;
}

/** The style of a cell without its content. */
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
