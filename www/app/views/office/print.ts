/*
 * Prints ready HTML as A4 pages. The page is offered first to a native bridge on `window`; if
 * there is none, or it throws, the page goes into an invisible iframe. There, the load and then
 * the images are awaited, as the dialog would otherwise show an unfinished page. The caller's
 * promise resolves before the dialog opens: the rest, up to the removal of the frame, runs on its
 * own.
 */
import { sleep } from '#core/async';
import { esc, type Html } from '#kit/html';
import { toast } from '#kit/toast';

/**
 * Footnotes and endnotes share one counter, so a footnote, an endnote and a footnote get 1, 2 and
 * 3. A list item with an empty `data-label` shows no label and adds 0 to the list's count, so the
 * next item's number has no gap.
 */
const STYLE = `
  @page { size: A4; margin: 16mm }
  body { margin: 0; font: 12pt/1.45 Calibri, "Segoe UI", Arial, sans-serif; color: #000; print-color-adjust: exact }
  img { max-width: 100% }
  [data-label]::before { content: attr(data-label) "\\a0 " }
  li[data-label] { list-style: none }
  li[data-label]::before { margin-left: -2em; display: inline-block; min-width: 2em }
  li[data-label=""] { counter-increment: list-item 0 }
  li[data-label=""]::before { content: none }
  [role="insertion"] { text-decoration: underline }
  [data-text]::before { content: attr(data-text) }
  [role="deletion"]::before { text-decoration: line-through }
  .grey { display: inline-block; max-width: 100%; box-sizing: border-box; border: 1px solid #999; color: #555; text-align: center }
  body { counter-reset: note }
  .footnote, .endnote { counter-increment: note }
  .footnote::before, .endnote::before { content: counter(note); font-size: .7em; vertical-align: super }
  .multilevel ol > li::marker { content: counters(list-item, ".") ". " }
  table { border-collapse: collapse }
  th, td { border: 1px solid #999; padding: 4px 6px; vertical-align: top }
  h1[data-hint]:has(> br:only-child) { display: none }
  .pb { break-after: page; border: 0; margin: 0 }
  .pg { display: block; width: 100%; break-after: page }
  .pg:last-child { break-after: auto }
  .sheet :is(th, td) { font-size: 10pt; white-space: nowrap }
  .sheet .hd { background: #f2f2f2; font-weight: bold; text-align: center; color: #555 }
  blockquote { margin-left: 4mm; border-left: 3px solid #ff8a1f; padding-left: 4mm; color: #333 }`;

/**
 * Only the title is escaped. The content goes in as markup, so its texts must be escaped before.
 */
const paper = (content: Html, title: string): string =>
  `<!doctype html><html lang="ru"><head><meta charset="utf-8"><title>${esc(title)}</title><style>${STYLE}</style></head><body>${content}</body></html>`;

/**
 * True means that the bridge took the page without throwing, not that it was printed.
 */
function byBridge(page: string, title: string): boolean {
  const bridge = window.QuorvexNative;
  if (!bridge?.printHtml) return false;
  try {
    bridge.printHtml(page, title);
    return true;
  } catch {
    return false;
  }
}

/**
 * A broken image resolves too, so it can't hold up printing. `complete` is asked first, as no
 * further event comes for an image that has already finished.
 */
const loaded = (image: HTMLImageElement): Promise<unknown> | true =>
  image.complete || new Promise((done) => (image.onload = image.onerror = done));

/** Prints the content on A4 pages. The title becomes the file name when it is saved as a PDF. */
export async function printHtml(content: Html, title = 'Vantiro'): Promise<void> {
  const page = paper(content, title);
  if (byBridge(page, title)) return;
  const frame = document.createElement('iframe');
  // Scripts in the document must not run.
  frame.setAttribute('sandbox', 'allow-same-origin allow-modals');
  frame.style.cssText = 'position: fixed; right: 0; bottom: 0; width: 0; height: 0; border: 0';
  frame.srcdoc = page;
  // The handler is set before the frame is attached, because attaching starts the load.
  await new Promise((done) => {
    frame.onload = done;
    document.body.append(frame);
  });
  await Promise.all([...frame.contentDocument!.images].map(loaded));
  void openDialog(frame);
}

/** Opens the print dialog. The frame must exist until the dialog closes, and no event tells when that happens. */
async function openDialog(frame: HTMLIFrameElement): Promise<void> {
  await sleep(150);
  try {
    frame.contentWindow!.focus();
    frame.contentWindow!.print();
  } catch {
    toast('Печать недоступна на этом устройстве');
  }
  // The minute counts from the return of `print()`, and passes after a failure too.
  await sleep(60_000);
  frame.remove();
}
