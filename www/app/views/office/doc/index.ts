import { debounce, perFrame } from '#core/async';
import { fill, html, trusted } from '#kit/html';
import { readyToType } from '#kit/overlays';
import { docxToHtml, htmlToDocx, numbersOf } from '#office/docx';
import { printHtml } from '../print';
import type { EditorFactory } from '../types';
import { onUndoKeys } from '../undokeys';
import './doc.css';
import { emptyLine, putCaret } from './lines';
import { Surface } from './surface';
import { drawToolbar } from './toolbar';

/** The hints show while these lines are empty (`doc.css`). They aren't part of the text. */
const BEGINNING = '<h1 data-hint="Заголовок"><br></h1><p data-hint="Начните печатать здесь…"><br></p>';

/** The HTML of the opened file and the present one. Both refer to the same parts of the file in `data-from`. */
interface Draft {
  before: string;
  now: string;
}

export const docEditor: EditorFactory = async ({ body, tool, foot, name, setDirty, signal, ...host }, bytes) => {
  const left = host.draft as Draft | undefined;
  const opened = bytes?.length ? { bytes, markup: left?.before ?? (await docxToHtml(bytes)), lost: new Set<string>() } : undefined;
  const surface = new Surface();
  const { el } = surface;
  el.innerHTML = left?.now ?? opened?.markup ?? BEGINNING;
  // The caret needs a line below a table or rule.
  if (el.lastElementChild?.matches('table, hr')) el.append(emptyLine());

  const count = () => {
    // biome-ignore lint/performance/useDomNodeTextContent: only `innerText` has line breaks between paragraphs
    const text = el.innerText.trim();
    const words = text ? text.split(/\s+/).length : 0;
    fill(
      foot,
      html`<span>Слов: ${words}</span><span>Знаков: ${text.length}</span><span class="hint-keys">Ctrl+S — сохранить · Ctrl+P — печать</span>`,
    );
  };
  const countSoon = debounce(200, count);
  const number = await numbersOf(opened?.bytes);
  const numberSoon = perFrame(() => number(el));
  signal.addEventListener('abort', countSoon.cancel);

  body.replaceChildren(el);
  drawToolbar(tool, surface, signal);
  count();
  surface.start(() => {
    setDirty(true);
    countSoon();
    numberSoon();
  }, signal);
  onUndoKeys(
    { body, signal },
    () => surface.undo(),
    () => surface.redo(),
  );
  readyToType(el);
  // In a new document, the title comes first.
  if (!opened && document.activeElement === el) putCaret(el.firstElementChild!);

  return {
    ext: () => 'docx',
    draft: (): Draft => ({ before: opened?.markup ?? '', now: el.innerHTML }),
    save: () => htmlToDocx(el, { title: name(), opened }),
    lost: () => [...(opened?.lost ?? [])],
    print: (title) => printHtml(trusted(el.innerHTML), title),
  };
};
