export { readXlsx } from './read';
export { readCsv } from './read-csv';
