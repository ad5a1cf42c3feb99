/*
 * Turns the content of a body, cell or text box into markup, block by block. Paragraphs that are
 * list entries go through Lists, which knows what is open and returns the tags to close and open
 * before each entry. Everything else closes the lists first. Cells and text boxes come back to
 * blocksHtml and start with no open lists.
 */
import { textBoxes } from './boxes';
import { markOf } from './marks';
import { hexColour, pageRule, styleAttribute } from './markup';
import type { ListEntry } from './numbering';
import { readParagraph } from './paragraphs';
import type { Source } from './source';
import { attribute, child, contents, property, toggle } from './xml';

/** The markup of all paragraphs, lists and tables in an element. */
export function blocksHtml(parent: Element, source: Source): string {
  const lists = new Lists();
  let html = '';
  for (const element of contents(parent)) {
    if (element.localName === 'p') {
      // Without html the page is still empty, and a rule would add a blank one before it.
      if (html && toggle(child(element, 'pPr'), 'pageBreakBefore')) html += lists.close() + pageRule(markOf(element, source));
      // The depth is asked for before moveTo changes the open lists, so depthOf has to foresee
      // which of them will close.
      const paragraph = readParagraph(element, source, (entry) => lists.depthOf(entry));
      html += (paragraph.entry ? lists.moveTo(paragraph.entry) : lists.close()) + paragraph.html;
      for (const box of textBoxes(element)) html += lists.close() + blocksHtml(box, source);
    } else if (element.localName === 'tbl') html += lists.close() + tableHtml(element, source);
  }
  return html + lists.close();
}

/** The open lists, outermost first, each with an open entry. */
class Lists {
  private open: ListEntry[] = [];

  /** In how many lists the entry will be. */
  depthOf({ level }: ListEntry): number {
    // Lists of the same level count as the one the entry joins or replaces. With levels 0 and 2
    // open, an entry of level 1 gets depth 2.
    return this.open.filter((list) => list.level < level).length + 1;
  }

  /** Closes and opens lists for this entry. */
  moveTo(entry: ListEntry): string {
    let html = this.close(entry.level + 1);
    const last = this.open.at(-1);
    if (last?.level === entry.level) {
      // A numbered list goes on only with the next number. After 1, an entry 3 opens a new list
      // with start="3", so the sheet shows the number from the file.
      if (last.list === entry.list && (last.list === 'ul' || last.number + 1 === entry.number)) {
        last.number = entry.number;
        return `${html}</li>`;
      }
      html += this.close(entry.level);
    }
    // A copy, because its number is changed as the list grows. A deeper list opens inside the
    // entry above, which is still open.
    this.open.push({ ...entry });
    if (entry.list === 'ul') return `${html}<ul>`;
    return `${html}<ol${entry.number === 1 ? '' : ` start="${entry.number}"`}${entry.definition?.multilevel ? ' class="multilevel"' : ''}>`;
  }

  /** Closes all lists of this level and deeper ones. */
  close(level = 0): string {
    let html = '';
    // The entry closes before its list. With levels 0 and 2 open, close(1) ends just the inner
    // one.
    while (this.open.length && this.open.at(-1)!.level >= level) html += `</li></${this.open.pop()!.list}>`;
    return html;
  }
}

function tableHtml(table: Element, source: Source): string {
  let html = '';
  for (const row of contents(table)) {
    if (row.localName !== 'tr') continue;
    // Nobody writes into a row that is struck out.
    const isStruck = !!child(child(row, 'trPr'), 'del');
    html += `<tr${isStruck ? ' class="struck" contenteditable="false"' : ''}${markOf(row, source)}>`;
    for (const cell of contents(row)) if (cell.localName === 'tc') html += cellHtml(cell, source);
    html += '</tr>';
  }
  return `<table${markOf(table, source)}><tbody>${html}</tbody></table>`;
}

function cellHtml(cell: Element, source: Source): string {
  const format = child(cell, 'tcPr');
  const columns = Number(property(format, 'gridSpan'));
  const span = Number.isInteger(columns) && columns > 1 ? ` colspan="${columns}"` : '';
  const merge = child(format, 'vMerge');
  const mark = markOf(cell, source);
  // A merge without a value continues the cell above. The empty cell keeps the columns of the row
  // in place.
  if (merge && attribute(merge, 'val') !== 'restart') return `<td${span} class="vm"${mark}></td>`;
  const fill = hexColour(attribute(child(format, 'shd'), 'fill'));
  return `<td${span}${styleAttribute([fill && `background:${fill}`])}${mark}>${blocksHtml(cell, source)}</td>`;
}
