export { docxToHtml } from './read';
