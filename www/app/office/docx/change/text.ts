import { boxAround } from '../read/boxes';
import { WITH_PLACEHOLDER } from '../read/marks';
import { textOfPart } from '../read/runs';
import type { Source } from '../read/source';
import { attribute, child, descendants } from '../read/xml';
import { compare } from './compare';
import { fieldsIn, overwritten } from './fields';
import type { OpenedPackage } from './package';
import { type Part, PROPERTIES, partsOf } from './parts';
import { type Group, PARAGRAPH, type Sign } from './signs';
import { unseenIn } from './unseen';
import { type Piece, Writer } from './writer';
import { elementsOf, removeProperties, setProperty } from './xml';

/** A paragraph of the file, and the signs that the sheet had for it. */
export interface Shown {
  paragraph: Element;
  signs: readonly Sign[];
}

export interface Surroundings {
  source: Source;
  file: OpenedPackage;
  /** Gets the names of invisible things that were deleted with the text. */
  lost: Set<string>;
  /** The original element with this name. */
  original(name: string): Element;
  /** Whether text boxes in the element contain something that the sheet still shows. */
  holdsShown(element: Element): boolean;
}

/** Bookmarks and ends of ranges, which stay when the text around them is deleted. */
const STAYS = /^(?:bookmark|commentRange|perm|moveFromRange|moveToRange|custom\w+Range)(?:Start|End)$/;

const END: Sign = { text: PARAGRAPH, format: {}, link: '' };

const isLink = ({ localName }: Element): boolean => localName === 'hyperlink';
const isInsertion = ({ localName }: Element): boolean => localName === 'ins' || localName === 'moveTo';
const isEnd = ({ sign }: Piece): boolean => sign?.text === PARAGRAPH;

/**
 * Gives a paragraph, and others that were joined to it, the text on the sheet. Unchanged text and invisible elements stay as they are.
 * Returns the resulting paragraphs, and the new blocks between them.
 */
export function changeText(shown: readonly Shown[], signs: readonly Sign[], surroundings: Surroundings): (Element | readonly Group[])[] {
  const parts = shown.flatMap((one) => partsOf(one.paragraph, one.signs, surroundings.source) ?? unknown(one, surroundings.source));
  const { kept, left, added, old } = sort(parts, [...signs, END], surroundings);
  const [{ paragraph }] = shown;
  const properties = child(paragraph, 'pPr');
  if (properties && parts.some((part) => part.isBefore && !kept.has(part))) removeProperties(properties, 'pageBreakBefore');

  const isText = overwritten(parts, (part) => !!part.text && !kept.has(part), added);
  const pieces: Piece[] = [];
  for (const part of parts) {
    pieces.push(...(added.get(part) ?? []));
    const sign = kept.get(part);
    if (!part.text && !left.has(part)) for (const words of unseenIn(part.node!, surroundings.source)) surroundings.lost.add(words);
    // A page break before the paragraph is one of its properties.
    if (part.isBefore || isText.has(part) || !(sign || left.has(part))) continue;
    pieces.push({ part, sign, around: sign ? old.around(part, sign) : part.around });
  }
  pieces.push(...(added.get(undefined) ?? []));
  for (const piece of pieces) piece.around = piece.around.filter((element) => !isText.has(element));
  return write(shown, pieces, surroundings);
}

/** The parts of a paragraph whose text can't be matched: the sheet's text replaces it, and only invisible elements stay. */
function unknown({ paragraph, signs }: Shown, source: Source): Part[] {
  for (const name of ['t', 'tab', 'br', ...WITH_PLACEHOLDER])
    for (const one of descendants(paragraph, name))
      if (boxAround(one) === boxAround(paragraph) && textOfPart(one, one.closest('r') ?? one, source)) one.remove();
  const kept = [...paragraph.children].filter(({ localName }) => !PROPERTIES.test(localName));
  return [
    ...signs.map((sign): Part => ({ text: sign.text, sign, around: [] })),
    ...kept.map((node): Part => ({ text: '', node, around: [] })),
    { text: PARAGRAPH, around: [] },
  ];
}

/** Finds out which of the old parts are still there, and where the new signs belong. */
function sort(parts: readonly Part[], now: readonly Sign[], { source, file, holdsShown }: Surroundings) {
  const old = parts.filter(({ text }) => text);
  const found = compare(
    old.map(({ sign, text }) => sign?.text ?? text),
    now.map(({ text }) => text),
  );
  const kept = new Map<Part, Sign>();
  for (const [to, from] of found.entries()) if (from >= 0) kept.set(old[from], now[to]);

  const links = new Map<string, Element>();
  /** Adds or removes a link around a part if the user has done so. */
  const linked = (around: Element[], before: string, after: string): Element[] => {
    if (before === after) return around;
    const others = around.filter((element) => !isLink(element));
    if (!after) return others;
    const link = links.get(after) ?? elementsOf(`<w:hyperlink r:id="${file.addLink(after)}"/>`, source.body)[0];
    links.set(after, link);
    return [...others, link];
  };

  /** New pieces, by the old part that follows them. Undefined for those at the end. */
  const added = new Map<Part | undefined, Piece[]>();
  /** New signs take the place of deleted ones, or follow the sign before them. */
  const place = (signs: readonly Sign[], from: number, to: number) => {
    const gone = old.slice(from + 1, to).find((part) => part.run);
    const last = old[from];
    const like = gone ?? old.slice(0, from + 1).findLast((part) => part.run) ?? old.slice(to).find((part) => part.run);
    // Text after the last sign of a link, field or content control is outside of it.
    const isAround = (element: Element, i: number) => gone || isInsertion(element) || element === old[to]?.around[i];
    const shared = (gone ?? last)?.around.filter(isAround) ?? [];
    let at = parts.indexOf(gone ?? last) + Number(!gone);
    // Letters continue the word before a footnote mark. Everything else follows the mark.
    let isBehind = !/^[\p{L}\p{N}]/u.test(signs[0].text);
    for (let i = at; !gone && last && parts[i] && !parts[i].text; i++) {
      const { node, around } = parts[i];
      const type = attribute(node, 'fldCharType');
      if (type === 'begin' || node!.localName.endsWith('Start')) isBehind = false;
      if (isBehind || type === 'end' || around.length > shared.length) at = i + 1;
    }
    const before = like?.sign?.link ?? '';
    const pieces = signs.map((sign): Piece => {
      const around = sign.link && sign.link === before ? like!.around : linked(shared, shared.some(isLink) ? before : '', sign.link);
      // What is written behind an insertion is nobody else's.
      return { sign, like, around: sign.inserted ? around : around.filter((element) => !isInsertion(element)) };
    });
    added.set(parts[at], [...(added.get(parts[at]) ?? []), ...pieces]);
  };
  let from = -1;
  let since = 0;
  for (const [at, was] of found.entries()) {
    if (was < 0) continue;
    if (at > since) place(now.slice(since, at), from, was);
    from = was;
    since = at + 1;
  }
  if (since < now.length) place(now.slice(since), from, old.length);
  return {
    kept,
    added,
    left: unseen(parts, kept, holdsShown),
    old: { around: (part: Part, sign: Sign) => linked(part.around, part.sign?.link ?? '', sign.link) },
  };
}

/** Chooses the invisible parts that stay. Those with deleted text on both sides are deleted, too. */
function unseen(parts: readonly Part[], kept: Map<Part, Sign>, holdsShown: (element: Element) => boolean): Set<Part> {
  const left = new Set<Part>();
  const fields = fieldsIn(parts);
  let isGone = false;
  let waiting: Part[] = [];
  for (const part of parts) {
    if (!part.text) {
      waiting.push(part);
      continue;
    }
    const isNextGone = !kept.has(part);
    for (const one of waiting) {
      const isHalf = attribute(one.node, 'fldCharType') && !fields.has(one);
      if (!isGone || !isNextGone || isHalf || STAYS.test(one.node!.localName) || holdsShown(one.node!)) left.add(one);
    }
    waiting = [];
    isGone = isNextGone;
  }
  // A field stays or goes as a whole.
  for (const field of new Set(fields.values())) if (field.some((part) => left.has(part))) for (const part of field) left.add(part);
  return left;
}

function write(
  [{ paragraph }, ...joined]: readonly Shown[],
  pieces: readonly Piece[],
  surroundings: Surroundings,
): (Element | readonly Group[])[] {
  const sectionOf = (one: Element) => child(child(one, 'pPr'), 'sectPr');
  const section = sectionOf(paragraph) ?? joined.map((one) => sectionOf(one.paragraph)).findLast((one) => one);
  section?.remove();
  const result: (Element | readonly Group[])[] = [paragraph];
  const writer = new Writer(surroundings.file, surroundings.original);
  let current = paragraph;
  writer.begin(current);
  // Pieces behind the last paragraph end belong to the last paragraph.
  const last = pieces.findLastIndex(isEnd);
  for (const piece of [...pieces.slice(0, last), ...pieces.slice(last + 1)]) {
    if (!isEnd(piece)) {
      writer.add(piece);
      continue;
    }
    current = another(current);
    result.push(piece.sign!.between ?? [], current);
    writer.begin(current);
  }
  // The properties of a section belong to its last paragraph.
  if (section) {
    if (!child(current, 'pPr')) current.prepend(elementsOf('<w:pPr/>', current)[0]);
    setProperty(child(current, 'pPr')!, section);
  }
  return result;
}

/** An empty paragraph with the same properties, except for those that may exist only once. */
export function another(paragraph: Element): Element {
  const next = paragraph.cloneNode() as Element;
  for (const { name, localName } of [...next.attributes]) if (/^(?:para|text)Id$/.test(localName)) next.removeAttribute(name);
  const properties = child(paragraph, 'pPr')?.cloneNode(true) as Element | undefined;
  if (properties) {
    removeProperties(properties, 'pageBreakBefore', 'sectPr', 'pPrChange');
    next.append(properties);
  }
  return next;
}
