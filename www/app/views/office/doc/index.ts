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

/** The hints show as long as these lines are empty (`doc.css`), and are no text. */
const BEGINNING = '<h1 data-hint="Заголовок"><br></h1><p data-hint="Начните печатать здесь…"><br></p>';

/** The markup as it was read and as it is: both name the pieces of the file alike. */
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
  // Below a table or a rule there must be a line for the caret.
  if (el.lastElementChild?.matches('table, hr')) el.append(emptyLine());

  const count = () => {
    // biome-ignore lint/performance/useDomNodeTextContent: it alone has blanks between the lines
    const text = el.innerText.trim();
    const words = text ? text.split(/\s+/).length : 0;
    fill(
      foot,
      html`<span>Слов: ${words}</span><span>Знаков: ${text.length}</span><span class="hint-keys">Ctrl+S — сохранить · Ctrl+P — печать</span>`,
    );
  };
  const countSoon = debounce(200, count);
  const number = opened && (await numbersOf(opened.bytes));
  const numberSoon = perFrame(() => number?.(el));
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
  // The first thing to do in a new document is to name it.
  if (!opened && document.activeElement === el) putCaret(el.firstElementChild!);

  return {
    ext: () => 'docx',
    draft: (): Draft => ({ before: opened?.markup ?? '', now: el.innerHTML }),
    save: () => htmlToDocx(el, { title: name(), opened }),
    lost: () => [...(opened?.lost ?? [])],
    print: (title) => printHtml(trusted(el.innerHTML), title),
  };
};
