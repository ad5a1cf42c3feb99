import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';

export type { PDFDocumentProxy as PdfDocument, PDFPageProxy as PdfPage } from 'pdfjs-dist';

const DAMAGED = 'Файл повреждён или это не PDF';

/** The renderer's own errors are English, and meant for developers. */
const WORDS: Record<string, string> = {
  InvalidPDFException: DAMAGED,
  UnknownErrorException: DAMAGED,
  PasswordException: 'Файл защищён паролем',
};

const fail = (error: unknown): never => {
  const words = WORDS[(error as Error)?.name] ?? 'Просмотр PDF не загрузился. Проверьте подключение к интернету';
  throw new Error(words, { cause: error });
};

/**
 * Opens a PDF file. The renderer takes the bytes over, so whoever still needs them passes a copy.
 * The document keeps a worker and its memory until `destroy()`.
 * For a protected file, `askPassword` is called until the password fits, with true when one didn't; null gives up.
 */
export async function openPdf(bytes: Uint8Array, askPassword?: (again: boolean) => Promise<string | null>): Promise<PDFDocumentProxy> {
  // The build for older browsers: the other one needs functions that many phones don't have yet.
  const pdfjs = await import('pdfjs-dist/legacy/build/pdf.mjs').catch(fail);
  const files = new URL(`${import.meta.env.BASE_URL}pdfjs/${pdfjs.version}/`, location.href).href;
  pdfjs.GlobalWorkerOptions.workerSrc = `${files}worker.js`;
  // Once its worker hasn't loaded, the renderer never tries again. Of the wrappers' own schemes some can't be fetched from.
  if (files.startsWith('http')) await fetch(pdfjs.GlobalWorkerOptions.workerSrc).catch(fail);
  const opening = pdfjs.getDocument({
    data: bytes,
    cMapUrl: `${files}cmaps/`,
    cMapPacked: true,
    iccUrl: `${files}iccs/`,
    standardFontDataUrl: `${files}standard_fonts/`,
    wasmUrl: `${files}wasm/`,
    isEvalSupported: false,
    // Larger pictures are left out: a few kilobytes may hold one of gigabytes.
    maxImageSize: 2 ** 26,
    verbosity: pdfjs.VerbosityLevel.ERRORS,
  });
  if (askPassword) {
    opening.onPassword = async (answer: (password: string | Error) => void, reason: number) => {
      const password = await askPassword(reason === pdfjs.PasswordResponses.INCORRECT_PASSWORD);
      answer(password ?? Object.assign(new Error(), { name: 'PasswordException' }));
    };
  }
  try {
    return await opening.promise;
  } catch (error) {
    await opening.destroy();
    return fail(error);
  }
}

const unreadable = (number: number, cause: unknown): Error => new Error(`Страница ${number} не читается`, { cause });

export const allPages = (file: PDFDocumentProxy): Promise<PDFPageProxy[]> =>
  Promise.all(
    Array.from({ length: file.numPages }, (_, index) =>
      file.getPage(index + 1).catch((error) => {
        throw unreadable(index + 1, error);
      }),
    ),
  );

/** Phones have no larger canvas, and leave it empty without a word. */
const MOST_PIXELS = 2 ** 24;

/** Draws a page on the whole of a canvas, which gets the page's size at that scale: 1 makes a point a pixel. */
export async function drawPage(page: PDFPageProxy, canvas: HTMLCanvasElement, scale: number, signal?: AbortSignal): Promise<void> {
  signal?.throwIfAborted();
  const { width, height } = page.getViewport({ scale: 1 });
  const viewport = page.getViewport({ scale: Math.min(scale, Math.sqrt(MOST_PIXELS / (width * height))) });
  canvas.width = Math.round(viewport.width);
  canvas.height = Math.round(viewport.height);
  const drawing = page.render({ canvas, viewport });
  const cancel = () => drawing.cancel();
  signal?.addEventListener('abort', cancel);
  try {
    await drawing.promise;
  } catch (error) {
    signal?.throwIfAborted();
    throw unreadable(page.pageNumber, error);
  } finally {
    signal?.removeEventListener('abort', cancel);
  }
}
