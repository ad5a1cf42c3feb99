export { addr, type CellPlace, colIndex, colName, MOST_COLUMNS, MOST_ROWS, parseAddr } from './address';
export { type Book, type BookSheet, type Cell, newBook, newSheet } from './book';
export { Cells } from './cells';
export { excelDate } from './dates';
export { disp } from './display';
