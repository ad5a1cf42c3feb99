/*
 * Inserts page breaks, tables, links and pictures at the selection. Where something has to be
 * asked first, the function waits for `surface.ask` and changes the document only afterwards,
 * within `surface.edit`. A cancelled question therefore leaves the text as it was.
 */
import { withoutNotes } from '#core/cameranotes';
import { promptDlg } from '#kit/dialog';
import { dataAddress, pickFiles } from '#kit/files';
import { insertBlocks } from './blocks';
import { elementOf, putCaret } from './lines';
import type { Surface } from './surface';
import { newTable } from './table';

export function insertPageBreak(surface: Surface): void {
  surface.edit(() => {
    const rule = document.createElement('hr');
    rule.className = 'pb';
    insertBlocks(surface.el, [rule]);
    // The caret can't stand in a rule, so this needs a node after it.
    putCaret(rule.nextSibling!);
  });
}

/** Reads "4x5" in different spellings. */
export function readSize(text: string): { columns: number; rows: number } | null {
  // The brackets hold both the Latin and the Cyrillic letter. Without a match both values are
  // undefined, which ends in null just like a zero.
  const [, columns, rows] = /(\d+)\s*[xх×*]\s*(\d+)/i.exec(text) ?? [];
  if (!Number(columns) || !Number(rows)) return null;
  // "20x500" gives 12 columns and 100 rows.
  return { columns: Math.min(Number(columns), 12), rows: Math.min(Number(rows), 100) };
}

export async function insertTable(surface: Surface): Promise<void> {
  const answer = await surface.ask(() => promptDlg('Таблица', '3x3', 'Столбцов x строк, например 4x5'));
  const size = readSize(answer ?? '');
  if (!size) return;
  surface.edit(() => {
    const table = newTable(size.columns, size.rows);
    insertBlocks(surface.el, [table]);
    putCaret(table.rows[0]!.cells[0]!);
  });
}

/** Adds the scheme to an address without one. */
const whole = (address: string): string => {
  // A scheme, an anchor or a path from the root stays as typed. Of the rest, a name and host
  // joined by @ becomes a mail address.
  if (/^(?:[a-z][a-z\d+.-]*:|[#/])/i.test(address)) return address;
  return (/^[^\s/]+@[^\s/]+$/.test(address) ? 'mailto:' : 'https://') + address;
};

export async function insertLink(surface: Surface): Promise<void> {
  let around: HTMLAnchorElement | null = null;
  const answer = await surface.ask(({ startContainer }) => {
    around = elementOf(startContainer).closest('a');
    return promptDlg('Ссылка', around?.getAttribute('href') ?? 'https://', 'Адрес ссылки');
  });
  // The untouched suggestion counts as cancelling. An empty answer goes on, since it removes an
  // existing link.
  if (answer === null || answer === 'https://') return;
  const address = whole(answer);
  surface.edit((place) => {
    // The link was found before the dialog opened and may have left the document since.
    if (around?.isConnected) {
      if (answer) around.setAttribute('href', address);
      else around.replaceWith(...around.childNodes);
    } else if (answer) {
      // Selected text becomes the link itself. With only a caret there is nothing to wrap, so the
      // answer serves as the text too.
      if (!place.collapsed) return surface.format('createLink', address);
      const link = document.createElement('a');
      link.setAttribute('href', address);
      link.textContent = answer;
      place.insertNode(link);
      putCaret(link, true);
    }
  });
}

export async function insertPicture(surface: Surface, file: Blob): Promise<void> {
  // The document will be sent to others, so the location in a photo's EXIF data is removed.
  const address = await withoutNotes(file)
    .then(dataAddress)
    .catch(() => null);
  // A failure in either step ends here, so a picture whose data couldn't be removed isn't
  // inserted.
  if (!address) return;
  surface.edit((place) => {
    const picture = document.createElement('img');
    picture.src = address;
    picture.alt = '';
    picture.style.maxWidth = '100%';
    // The picture replaces whatever is selected.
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
