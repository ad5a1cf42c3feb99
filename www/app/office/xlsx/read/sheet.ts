/*
 * Turns the XML of one sheet into cells, areas and column settings in a single pass. The main loop
 * and the functions it calls share one scanner, and reading a cell moves that scanner on to the
 * cell's closing tag, so the order of reads matters. Cells, widths and links reach the sheet as
 * they are read, while merges and hidden columns are assigned after the last tag. The work is a
 * generator, so its caller decides how long to wait at each pause.
 */
import { type Area, type BookSheet, type Cell, type CellPlace, lackOf, MOST_COLUMNS, MOST_ROWS, parseAddr } from '../../book';
import { fromFileFormula } from '../../formula';
import { readArea } from '../areas';
import { readOldResult } from '../oldresult';
import { pixelsOf } from '../widths';
import { damaged } from './failures';
import { readNumber } from './numbers';
import { XmlScanner } from './scanner';
import { SharedFormulas } from './shared-formulas';
import type { Style } from './styles';

interface Tables {
  strings: string[];
  styles: Style[];
  /** The days to add to dates. */
  days: number;
  /** Whether the program that wrote the file has computed its formulas. Others write 0 for every result. */
  isComputed: boolean;
}

/** Some programs give a width to all possible columns. */
const MOST_WIDTHS = 200;

/** Pauses come by tags, not by rows, since a row may have millions of tags. */
const TAGS_BETWEEN_PAUSES = 1000;

/** Fills a sheet from its part of the file. */
export function* readSheet(text: string, sheet: BookSheet, tables: Tables): Generator<void, void> {
  const xml = new XmlScanner(text);
  const shared = new SharedFormulas();
  const merges: Area[] = [];
  const hidden = new Map<number, true>();
  let place: CellPlace = { c: -1, r: -1 };
  for (let tags = 1; xml.next(); tags++) {
    // The tags inside a cell are taken by readCell and aren't counted here.
    if (tags % TAGS_BETWEEN_PAUSES === 0) yield;
    if (xml.closes) continue;
    if (xml.name === 'col') readColumns(xml, sheet.colW, hidden);
    else if (xml.name === 'mergeCell') readRef(xml, merges);
    else if (xml.name === 'hyperlink' && sheet.part) readRef(xml, sheet.part.links);
    else if (xml.name === 'row') {
      // Rows count from 1 in the file and from 0 here. A row without a number follows the one
      // before: after index 4, 4 + 2 - 1 gives 5. Column -1 lets a first cell without an address
      // land in column 0.
      place = { c: -1, r: Number(xml.attribute('r') ?? place.r + 2) - 1 };
      // A row out of range, or with an unreadable number, is passed over without an error.
      if (place.r >= 0 && place.r < MOST_ROWS) sheet.cells.begin(place.r, { at: xml.start, hidden: isTrue(xml.attribute('hidden')) });
      yield;
    } else if (xml.name === 'c') {
      place = placeOf(xml.attribute('r'), place);
      sheet.cells.put(place.c, place.r, readCell(xml, place, shared, tables));
    }
  }
  sheet.merges = merges;
  sheet.hiddenColumns = hidden;
  sheet.cells.settle();
}

function readRef(xml: XmlScanner, areas: Area[]): void {
  const area = readArea(xml.attribute('ref') ?? '');
  if (area) areas.push(area);
}

const isTrue = (value: string | undefined): boolean => value === '1' || value === 'true';

function readColumns(xml: XmlScanner, widths: Map<number, number>, hidden: Map<number, true>): void {
  const width = Number(xml.attribute('width'));
  const isHidden = isTrue(xml.attribute('hidden'));
  // The file counts columns from 1, so min 3 and max 4 set the keys 2 and 3. If either limit is
  // missing, it becomes NaN and the loop doesn't run.
  const last = Math.min(Number(xml.attribute('max')), MOST_WIDTHS);
  for (let column = Math.max(Number(xml.attribute('min')), 1); column <= last; column++) {
    if (width) widths.set(column - 1, pixelsOf(width));
    if (isHidden) hidden.set(column - 1, true);
  }
}

/** The place of a cell. Without an address, it is to the right of the one before. */
function placeOf(address: string | undefined, before: CellPlace): CellPlace {
  const place = address ? parseAddr(address) : { c: before.c + 1, r: before.r };
  // The negated comparison also refuses NaN, which a row with an unreadable number leaves for its
  // cells without addresses.
  if (!place || !(place.r >= 0) || place.r >= MOST_ROWS || place.c >= MOST_COLUMNS) throw damaged();
  return place;
}

function readCell(xml: XmlScanner, place: CellPlace, shared: SharedFormulas, { strings, styles, days, isComputed }: Tables): Cell {
  // The offset and the attributes must be read before the loop, since next() replaces them with
  // those of the tags inside the cell.
  const at = xml.start;
  const type = xml.attribute('t');
  // Style 0 is stored as undefined, but its format still applies through the fallback in the next
  // line.
  const s = Number(xml.attribute('s') ?? 0) || undefined;
  const { b, bg, format } = styles[s ?? 0] ?? {};
  let raw: string | undefined;
  let inline = '';
  let formula: Pick<Cell, 'f' | 'fileF' | 'fileArray'> | undefined;
  // Otherwise a comment from an earlier cell could be taken for the old result of this one.
  xml.comment = '';
  while (xml.next() && !(xml.closes && xml.name === 'c')) {
    if (xml.closes) continue;
    if (xml.name === 'v') raw ??= xml.content();
    else if (xml.name === 't') inline += xml.content();
    else if (xml.name === 'f') formula ??= readFormula(xml, place, shared);
  }
  const lacks = lackOf(format, days);
  const old = formula && raw === undefined ? readOldResult(xml.comment, lacks) : undefined;
  if (old !== undefined) return { v: old, old: 1, b, bg, format, s, at, ...formula };
  const v = type === 'inlineStr' ? inline : type === 's' ? strings[Number(raw)] : cellValue(type, raw, lacks);
  // The comparison is with the text of the value, so a formula with any other result keeps it as
  // current.
  const isGuess = formula && !isComputed && raw === '0';
  return { v, old: isGuess ? 1 : undefined, b, bg, format, s, at, ...formula };
}

function readFormula(xml: XmlScanner, place: CellPlace, shared: SharedFormulas): Pick<Cell, 'f' | 'fileF' | 'fileArray'> | undefined {
  const type = xml.attribute('t');
  const id = (type === 'shared' && xml.attribute('si')) || '';
  const array = type === 'array' ? xml.attribute('ref') : undefined;
  const own = xml.content();
  if (id && own) shared.keep(id, own, place);
  // Later cells of a group have an empty formula with the same id. For an unknown or missing id
  // the result is empty, and the cell keeps just its value.
  const formula = own || shared.at(id, place);
  return formula ? { f: fromFileFormula(formula), fileF: formula, fileArray: array } : undefined;
}

/** `days` are added to dates. */
function cellValue(type: string | undefined, raw: string | undefined, days: number): number | string | undefined {
  if (raw === undefined) return undefined;
  if (type === 'b') return raw === '1' ? 'TRUE' : 'FALSE';
  // Results marked as text or as an error stay texts, even if they look like numbers.
  const number = type === 'str' || type === 'e' ? undefined : readNumber(raw.trim());
  return number === undefined ? raw : number + days;
}
