import './pdf.css';
import { promptDlg } from '#kit/dialog';
import { fill, html } from '#kit/html';
import { allPages, openPdf } from '#office/pdf';
import type { EditorFactory } from '../types';
import { onUndoKeys } from '../undokeys';
import { Column } from './column';
import { type Choice, drawOn } from './drawing';
import type { Mark } from './marks';
import { print, toPdf } from './output';
import { PageView } from './pageview';
import { toolbar } from './toolbar';

/** The marks in the order in which they were made. */
type Draft = { page: number; mark: Mark }[];

/** Shows a PDF file, on which the user can draw. The original isn't changed: the marks go into a new file. */
export const pdfEditor: EditorFactory = async (host, bytes = new Uint8Array()) => {
  const { body, signal } = host;
  // Created first, since the renderer takes the buffer away.
  const file = new Blob([bytes], { type: 'application/pdf' });
  let password: string | null = null;
  const pdf = await openPdf(bytes, async (again) => {
    password = await promptDlg(again ? 'Пароль не подошёл' : 'Файл защищён паролем', '', 'Пароль');
    return password;
  });
  signal.addEventListener('abort', () => void pdf.destroy());
  if (signal.aborted) void pdf.destroy();

  const count = pdf.numPages;
  // A tiny file can claim to have a million pages.
  if (count > 5000) throw new Error('В этом файле слишком много страниц');
  const pages = (await allPages(pdf)).map((page) => new PageView(page, count));
  signal.throwIfAborted();

  /** The page of each mark, in the order in which they were made. */
  const made: PageView[] = [];
  const add = (page: PageView, mark: Mark) => {
    page.marks.push(mark);
    made.push(page);
    page.drawMarks();
    host.setDirty(true);
  };
  const undo = () => {
    const page = made.pop();
    if (!page) return;
    page.marks.pop();
    page.drawMarks();
    host.setDirty(made.length > 0);
  };

  for (const { page, mark } of (host.draft ?? []) as Draft) add(pages[page], mark);

  const choice: Choice = { tool: 'view', colour: '#e53935', width: 3 };
  const column = new Column(body, pages, signal);
  drawOn(column, choice, add);
  fill(body, column.el);
  // Arrow keys scroll the focused element, and nothing inside `body` takes the focus. The user may be typing the file's name already.
  Object.assign(body, { tabIndex: 0, role: 'region', ariaLabel: 'Страницы' });
  if (!document.activeElement?.matches('input')) body.focus({ preventScroll: true });
  fill(host.tool, toolbar(column, choice, undo));
  fill(
    host.foot,
    html`<span>Страниц: ${count}</span><span class="grow">Пометки сохраняются в новый PDF при «Скачать» или «Отправить»</span>`,
  );

  onUndoKeys(host, undo);

  const draft = (): Draft => {
    const next = new Map(pages.map((page) => [page, page.marks.values()]));
    return made.map((page) => ({ page: pages.indexOf(page), mark: next.get(page)!.next().value! }));
  };
  return {
    ext: () => 'pdf',
    draft,
    save: async () => (made.length ? toPdf(file, pages, password ?? '', signal) : file),
    print: (title) => print(pages, title, signal),
  };
};
