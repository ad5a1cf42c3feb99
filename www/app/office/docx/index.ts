export { docxToHtml } from './read';
export { htmlToDocx } from './write';
export { colorHex } from './write/format';
