export { numbersOf } from './numbers';
export { docxToHtml } from './read';
export { htmlToDocx } from './write';
