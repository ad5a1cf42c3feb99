import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';

export type { PDFDocumentProxy as PdfDocument, PDFPageProxy as PdfPage } from 'pdfjs-dist';

const DAMAGED = 'Файл повреждён или это не PDF';

/** Texts for the errors of the renderer, which are in English. */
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
 * Opens a PDF file. The renderer takes over the bytes, so pass a copy if you still need them. The document keeps a worker and memory until
 * `destroy()`. For a protected file, `askPassword` is called until the password fits, with true after a wrong one. Null cancels.
 */
export async function openPdf(bytes: Uint8Array, askPassword?: (again: boolean) => Promise<string | null>): Promise<PDFDocumentProxy> {
  // The legacy build: the normal one needs functions that many phones don't have yet.
  const pdfjs = await import('pdfjs-dist/legacy/build/pdf.mjs').catch(fail);
  const files = new URL(`${import.meta.env.BASE_URL}pdfjs/${pdfjs.version}/`, location.href).href;
  pdfjs.GlobalWorkerOptions.workerSrc = `${files}worker.js`;
  // If its worker fails to load once, the renderer never tries again. So a connection fault must show here. Wrappers with schemes of their
  // own can't `fetch` it.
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

/** The largest canvas on phones. Larger ones stay empty without an error. */
const MOST_PIXELS = 2 ** 24;

/** Draws a page on a canvas, which gets the size of the page. At a scale of 1, a point is a pixel. */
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
