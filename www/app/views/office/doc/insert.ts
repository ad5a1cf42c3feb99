import { promptDlg } from '#kit/dialog';
import { pickFiles } from '#kit/files';
import { boxAt, elementOf, emptyLine, isEmpty, putCaret } from './lines';
import type { Surface } from './surface';
import { newTable } from './table';

/** Puts a block at the caret. The line there is cut in two, and what follows the block is never nothing. */
function insertBlock(surface: HTMLElement, place: Range, block: HTMLElement): void {
  const box = boxAt(surface, place.startContainer);
  place.deleteContents();
  let top: Node = place.startContainer;
  if (top === box) place.insertNode(block);
  else {
    while (top.parentNode !== box) top = top.parentNode!;
    place.setEndAfter(top);
    const rest = place.extractContents();
    (top as ChildNode).after(block, rest);
    if (isEmpty(top)) (top as ChildNode).remove();
  }
  const next = block.nextElementSibling;
  if (!next || isEmpty(next)) {
    next?.remove();
    block.after(emptyLine());
  }
}

export function insertPageBreak(surface: Surface): void {
  surface.edit((place) => {
    const rule = document.createElement('hr');
    rule.className = 'pb';
    insertBlock(surface.el, place, rule);
    putCaret(rule.nextSibling!);
  });
}

/** "4x5", in any of the ways people write it. */
export function readSize(text: string): { columns: number; rows: number } | null {
  const [, columns, rows] = /(\d+)\s*[xх×*]\s*(\d+)/i.exec(text) ?? [];
  if (!Number(columns) || !Number(rows)) return null;
  return { columns: Math.min(Number(columns), 12), rows: Math.min(Number(rows), 100) };
}

export async function insertTable(surface: Surface): Promise<void> {
  const answer = await surface.ask(() => promptDlg('Таблица', '3x3', 'Столбцов x строк, например 4x5'));
  const size = readSize(answer ?? '');
  if (!size) return;
  surface.edit((place) => {
    const table = newTable(size.columns, size.rows);
    insertBlock(surface.el, place, table);
    putCaret(table.rows[0]!.cells[0]!);
  });
}

/** An address as people write it, without the scheme. */
const whole = (address: string): string => {
  if (/^(?:[a-z][a-z\d+.-]*:|[#/])/i.test(address)) return address;
  return (/^[^\s/]+@[^\s/]+$/.test(address) ? 'mailto:' : 'https://') + address;
};

export async function insertLink(surface: Surface): Promise<void> {
  let around: HTMLAnchorElement | null = null;
  const answer = await surface.ask(({ startContainer }) => {
    around = elementOf(startContainer).closest('a');
    return promptDlg('Ссылка', around?.getAttribute('href') ?? 'https://', 'Адрес ссылки');
  });
  if (answer === null || answer === 'https://') return;
  const address = whole(answer);
  surface.edit((place) => {
    if (around?.isConnected) {
      if (answer) around.setAttribute('href', address);
      else around.replaceWith(...around.childNodes);
    } else if (answer) {
      if (!place.collapsed) return surface.format('createLink', address);
      const link = document.createElement('a');
      link.setAttribute('href', address);
      link.textContent = answer;
      place.insertNode(link);
      putCaret(link, true);
    }
  });
}

const readAddress = (file: Blob): Promise<string | null> =>
  new Promise((resolve) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => resolve(null);
    reader.readAsDataURL(file);
  });

export async function insertPicture(surface: Surface, file: Blob): Promise<void> {
  const address = await readAddress(file);
  if (!address) return;
  surface.edit((place) => {
    const picture = document.createElement('img');
    picture.src = address;
    picture.style.maxWidth = '100%';
    place.deleteContents();
    place.insertNode(picture);
    place.setStartAfter(picture);
    getSelection()!.collapse(place.startContainer, place.startOffset);
  });
}

export async function choosePicture(surface: Surface): Promise<void> {
  const [file] = await surface.ask(() => pickFiles('image/*'));
  if (file) await insertPicture(surface, file);
}
