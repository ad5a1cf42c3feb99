import { xmlText } from '../../xml';
import { PLACEHOLDER_SIGN } from '../read/placeholders';
import { child, descendants } from '../read/xml';
import { pictureXml } from '../write/drawing';
import type { Format } from '../write/format';
import { linked } from '../write/runs';
import { restyle, sameFormat } from './looks';
import type { OpenedPackage } from './package';
import type { Part } from './parts';
import type { Sign } from './signs';
import { elementsOf, removeProperties, shell } from './xml';

/** An old part, or a new sign with the part whose run it continues. */
export interface Piece {
  part?: Part;
  sign?: Sign;
  like?: Part;
  /** The elements around it, outermost first. */
  around: Element[];
}

/** The properties that an empty line passes on to text written in it. */
const OF_EMPTY_LINES = /^(?:rFonts|sz|szCs|lang)$/;

const BREAKS: Record<string, string> = { '\n': '<w:br/>', '\f': '<w:br w:type="page"/>', '\u2003': '<w:tab/>', '\t': '<w:tab/>' };

/** Fills paragraphs piece by piece. Neighbours from the same element with the same formatting share an element again. */
export class Writer {
  private paragraph!: Element;
  private open: { old: Element; made: Element }[] = [];
  private run?: { old?: Element; look: string; made: Element };
  private seen = new Set<Element>();
  private last?: { before: Format; after: Format; look: string };

  constructor(
    private file: OpenedPackage,
    private original: (name: string) => Element,
  ) {}

  /** Empties a paragraph and goes on there. */
  begin(paragraph: Element): void {
    for (const old of [...paragraph.childNodes]) if ((old as Element).localName !== 'pPr') old.remove();
    this.paragraph = paragraph;
    this.open = [];
    this.run = undefined;
  }

  add({ part, sign, like, around }: Piece): void {
    const parent = this.inside(around);
    const old = (part ?? like)?.run;
    if (part?.node && !old) {
      this.run = undefined;
      parent.append(part.node);
    } else if (sign?.text.startsWith(PLACEHOLDER_SIGN) && !part?.node) {
      this.run = undefined;
      parent.append(this.moved(sign.text.slice(PLACEHOLDER_SIGN.length)));
    } else if (sign?.picture && !part?.node) {
      this.run = undefined;
      parent.append(...elementsOf(pictureXml(sign.picture, this.file), parent));
    } else {
      const before = (part ?? like)?.sign;
      const run = this.runFor(parent, old, before?.format ?? {}, sign ? formatOf(sign, before) : (before?.format ?? {}));
      if (part?.node) run.append(part.node);
      else if (part?.run) addText(run, part.text);
      else write(run, sign!);
    }
  }

  /** The element of a placeholder that was moved here from another paragraph, or copied. */
  private moved(name: string): Element {
    const element = this.original(name);
    const around = element.parentElement!.closest('r, p')!;
    const isInRun = around.localName === 'r';
    const made = isInRun ? shell(around) : (element.cloneNode(true) as Element);
    if (isInRun) made.append(element.cloneNode(true));
    for (const drawing of descendants(made, 'docPr')) drawing.setAttribute('id', String(this.file.nextPicture()));
    return made;
  }

  private runFor(parent: Element, old: Element | undefined, before: Format, after: Format): Element {
    // Letters in a row usually share a format, so the last comparison is remembered.
    const isSame = this.last?.before === before && this.last.after === after;
    const look = isSame ? this.last!.look : sameFormat(before, after) ? '' : JSON.stringify(after);
    this.last = { before, after, look };
    if (this.run && this.run.old === old && this.run.look === look) return this.run.made;
    const made = old ? shell(old) : this.newRun();
    if (look) restyle(made, before, after);
    parent.append(made);
    this.run = { old, look, made };
    return made;
  }

  private newRun(): Element {
    const [run] = elementsOf('<w:r><w:rPr/></w:r>', this.paragraph);
    const mark = child(child(this.paragraph, 'pPr'), 'rPr');
    for (const one of mark?.children ?? []) if (OF_EMPTY_LINES.test(one.localName)) run.firstElementChild!.append(one.cloneNode(true));
    return run;
  }

  /** Opens copies of the elements `around` a piece, and returns the innermost. */
  private inside(around: readonly Element[]): Element {
    let same = 0;
    while (same < this.open.length && this.open[same].old === around[same]) same++;
    if (same < Math.max(this.open.length, around.length)) this.run = undefined;
    this.open.length = same;
    for (const old of around.slice(same)) {
      const made = shell(old);
      // The ids of content controls must be unique.
      if (this.seen.has(old)) for (const one of made.children) removeProperties(one, 'id');
      this.seen.add(old);
      this.innermost.append(made);
      this.open.push({ old, made });
    }
    return this.innermost;
  }

  private get innermost(): Element {
    return this.open.at(-1)?.made ?? this.paragraph;
  }
}

const formatOf = ({ format, link }: Sign, before: Sign | undefined): Format => (link && link !== before?.link ? linked(format) : format);

function write(run: Element, { text, format }: Sign): void {
  if (BREAKS[text]) run.append(...elementsOf(BREAKS[text], run));
  // Editors write one of two spaces in a row as a no-break space.
  else addText(run, xmlText(text === '\u00a0' && !format.keepsBlanks ? ' ' : text));
}

function addText(run: Element, text: string): void {
  let last = run.lastElementChild;
  if (last?.localName !== 't') {
    [last] = elementsOf('<w:t xml:space="preserve"></w:t>', run);
    run.append(last);
  }
  if (last.firstChild) (last.firstChild as Text).appendData(text);
  else last.append(text);
}
