import { textOfPart } from '../read/runs';
import type { Source } from '../read/source';
import { child } from '../read/xml';
import { PARAGRAPH, type Sign } from './signs';

/** A piece of a paragraph in the file: one sign, or something that the sheet doesn't show. */
export interface Part {
  /** What it shows. */
  text: string;
  /** How the sheet showed it. */
  sign?: Sign;
  /** Its run; none for what stands between runs. */
  run?: Element;
  /** What it is, unless it is a letter. */
  node?: Element;
  /** Links, insertions, content controls and the like that it is in, from the outermost. */
  around: Element[];
  /** The page break of a paragraph that always begins a page. */
  isBefore?: boolean;
}

const AROUND = /^(?:hyperlink|ins|moveTo|smartTag|fldSimple|customXml|dir|bdo|sdt|sdtContent|AlternateContent|Choice)$/;
/** What says something about the element around it and is no content. */
export const PROPERTIES = /Pr$|^(?:fldData|Fallback)$/;

function* partsIn(parent: Element, around: Element[], source: Source): Generator<Part> {
  for (const element of parent.children) {
    if (PROPERTIES.test(element.localName)) continue;
    if (AROUND.test(element.localName)) yield* partsIn(element, [...around, element], source);
    else if (element.localName === 'r') {
      for (const node of element.children) {
        if (PROPERTIES.test(node.localName)) continue;
        const [first = '', ...more] = textOfPart(node, element, source);
        const letters = node.localName === 't' && first;
        yield { text: first, run: element, node: letters ? undefined : node, around };
        for (const text of more) yield { text, run: element, around };
      }
    } else yield { text: '', node: element, around };
  }
}

/**
 * The parts of a paragraph together with the signs that the sheet showed for it, and its end. Nothing where the two don't fit.
 */
export function partsOf(paragraph: Element, signs: readonly Sign[], source: Source): Part[] | undefined {
  const parts = [...partsIn(paragraph, [], source)];
  const shown = parts.filter(({ text }) => text);
  // The sheet has no line below a last break.
  if (shown.at(-1)?.text === '\n' && shown.length > signs.length) shown.pop()!.text = '';
  const before: Part[] = [];
  if (signs.length > shown.length && signs[0].text === '\f' && child(child(paragraph, 'pPr'), 'pageBreakBefore'))
    before.push({ text: '\f', sign: signs[0], around: [], isBefore: true });
  const texts = signs.slice(before.length);
  if (texts.length !== shown.length || texts.some(({ text }, i) => text[0] !== shown[i].text[0])) return undefined;
  for (const [i, part] of shown.entries()) part.sign = texts[i];
  return [...before, ...parts, { text: PARAGRAPH, sign: { text: PARAGRAPH, format: {}, link: '' }, around: [] }];
}
