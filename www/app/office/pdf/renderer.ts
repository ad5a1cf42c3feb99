import type { PDFDocumentProxy } from 'pdfjs-dist';

export type { PDFDocumentProxy as PdfDocument, PDFPageProxy as PdfPage } from 'pdfjs-dist';

/**
 * Opens a PDF file. The renderer takes the bytes over, so whoever still needs them passes a copy.
 * The document keeps a worker and its memory until `destroy()`.
 */
export async function openPdf(bytes: Uint8Array): Promise<PDFDocumentProxy> {
  // The build for older browsers: the other one needs functions that many phones don't have yet.
  const pdfjs = await import('pdfjs-dist/legacy/build/pdf.mjs');
  const files = new URL(`${import.meta.env.BASE_URL}pdfjs/${pdfjs.version}/`, location.href).href;
  pdfjs.GlobalWorkerOptions.workerSrc = `${files}worker.js`;
  const opening = pdfjs.getDocument({
    data: bytes,
    cMapUrl: `${files}cmaps/`,
    cMapPacked: true,
    iccUrl: `${files}iccs/`,
    standardFontDataUrl: `${files}standard_fonts/`,
    wasmUrl: `${files}wasm/`,
    isEvalSupported: false,
    verbosity: pdfjs.VerbosityLevel.ERRORS,
  });
  try {
    return await opening.promise;
  } catch (error) {
    await opening.destroy();
    throw error;
  }
}
