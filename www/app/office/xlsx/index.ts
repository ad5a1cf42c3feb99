export { readArea } from './areas';
export { readXlsx } from './read';
export { readCsv } from './read/csv';
export { keepsDigits, readNumber } from './read/numbers';
export { inTurns } from './turns';
export { writeXlsx } from './write';
export { writeCsv } from './write/csv';
