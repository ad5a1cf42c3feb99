export { locked, pagesToPictures, Undivided } from './pictured';
export { allPages, drawPage, openPdf, type PdfDocument, type PdfPage } from './renderer';
export { imagesToPdf, type PagePicture } from './write';
