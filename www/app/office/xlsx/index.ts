export { readXlsx } from './read';
export { readCsv } from './read/csv';
export { writeXlsx } from './write';
export { writeCsv } from './write/csv';
