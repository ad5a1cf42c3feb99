export { addr, type CellPlace, colIndex, colName, MOST_COLUMNS, MOST_ROWS, parseAddr } from './address';
export { type Book, type BookSheet, type Cell, type Corner, type CsvForm, type Drawn, lookOf, type Note, newBook, newSheet } from './book';
export { Cells } from './cells';
export { DAYS, DAYS_AND_TIMES, isOfDays, isOfTimes, lackOf, readDay, serialOf } from './dates';
export { disp, meaningOf, shown, written } from './display';
export {
  type Area,
  areaAfter,
  type CellMove,
  covers,
  type LineMove,
  type Move,
  movedArea,
  movedColumns,
  movedSpan,
  overlap,
  type RowOrder,
  rowOrder,
  shifted,
  spanAfter,
} from './moves';
export type { RowInFile } from './row';
