export { docxToHtml } from './read';
export { htmlToDocx } from './write';
