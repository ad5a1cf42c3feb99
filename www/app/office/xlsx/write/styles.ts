/*
 * Turns the look of a cell into a style number for the sheet, adding to the styles document only
 * what it lacks. A look that still matches the file keeps its number; otherwise numberOf copies
 * the former style, points the copy at another font, fill or number format, and remembers the
 * result. The document is changed in place, so it has to be serialized after the last call.
 */
import type { Cell } from '../../book';
import { append, create } from '../package';
import { readStyles, type Style } from '../read/styles';
import { elements } from '../read/xml';

/** Numbers below this one belong to built-in formats. */
const FIRST_FORMAT = 164;

/** The cell styles of a workbook. New ones are added to its file. */
export class Styles {
  /**
   * Read once, before anything is added, so it describes only the styles of the file.
   */
  private readonly looks: Style[];
  private readonly added = new Map<string, number>();
  /**
   * Holds only fills added here: an equal fill in the file is not looked for.
   */
  private readonly fills = new Map<string, number>();

  constructor(private readonly tree: Document) {
    this.looks = readStyles(tree);
  }

  /** The number of a cell's style: the one from the file, unless it has changed. */
  numberOf({ s = 0, b, bg, format }: Cell): number {
    const look = this.looks[s];
    // A number without a known style is kept too, as long as the cell is plain.
    if (look ? look.b === b && look.bg === bg && look.format === format : !b && !bg && !format) return s;
    // The old number is part of the key, since the copy inherits the rest of that style, such as
    // borders.
    const key = JSON.stringify([s, b, bg?.toUpperCase(), format]);
    const known = this.added.get(key);
    if (known !== undefined) return known;
    const list = this.list('cellXfs');
    const before = list.children[s] ?? list.children[0];
    const style = before.cloneNode(true) as Element;
    const change = (name: string, part: string, value: number) => {
      style.setAttribute(name, String(value));
      style.setAttribute(`apply${part}`, '1');
    };
    if (look?.b !== b) change('fontId', 'Font', this.fontLike(Number(before.getAttribute('fontId')), !!b));
    // Fill 0 means no fill, and format 0 below is the general one.
    if (look?.bg !== bg) change('fillId', 'Fill', bg ? this.fillOf(bg.slice(1).toUpperCase()) : 0);
    if (look?.format !== format) change('numFmtId', 'NumberFormat', format ? this.formatOf(format) : 0);
    const number = add(list, style);
    this.added.set(key, number);
    return number;
  }

  private list(name: string): Element {
    return elements(this.tree, name)[0];
  }

  private fontLike(id: number, bold: boolean): number {
    const list = this.list('fonts');
    const font = list.children[id].cloneNode(true) as Element;
    for (const mark of elements(font, 'b')) mark.remove();
    if (bold) font.prepend(create(list, 'b'));
    // Fonts are compared as markup, so one that differs only in attribute order is added anew.
    const text = font.outerHTML;
    const known = [...list.children].findIndex(({ outerHTML }) => outerHTML === text);
    return known < 0 ? add(list, font) : known;
  }

  private fillOf(colour: string): number {
    const known = this.fills.get(colour);
    if (known !== undefined) return known;
    const list = this.list('fills');
    const fill = create(list, 'fill');
    const pattern = append(fill, 'patternFill', { patternType: 'solid' });
    // The leading FF is the opacity: "#ffcc00" arrives as FFCC00 and becomes FFFFCC00.
    append(pattern, 'fgColor', { rgb: `FF${colour}` });
    append(pattern, 'bgColor', { indexed: 64 });
    const number = add(list, fill);
    this.fills.set(colour, number);
    return number;
  }

  private formatOf(code: string): number {
    const formats = elements(this.tree, 'numFmt');
    const known = formats.find((format) => format.getAttribute('formatCode') === code);
    if (known) return Number(known.getAttribute('numFmtId'));
    let list = this.list('numFmts');
    if (!list) {
      const root = this.tree.documentElement;
      // The schema wants number formats before fonts and all other lists.
      root.prepend((list = create(root, 'numFmts')));
    }
    // With ids 164 and 170 the next is 171; with none it is 163 + 1 = 164.
    const id = Math.max(FIRST_FORMAT - 1, ...formats.map((format) => Number(format.getAttribute('numFmtId')))) + 1;
    add(list, create(list, 'numFmt', { numFmtId: id, formatCode: code }));
    // Styles refer to a format by its id, but to fonts and fills by their index.
    return id;
  }
}

/** Adds an element to a list with a `count`, and returns its index. */
function add(list: Element, element: Element): number {
  list.append(element);
  list.setAttribute('count', String(list.children.length));
  return list.children.length - 1;
}
