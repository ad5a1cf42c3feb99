export { addr, colIndex, colName, parseAddr } from './address';
export { type Book, type BookSheet, type Cell, MOST_COLUMNS, MOST_ROWS, newBook, newSheet } from './book';
export { Cells } from './cells';
export { excelDate } from './dates';
export { disp } from './display';
