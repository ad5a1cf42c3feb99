import { textOfPart } from '../read/runs';
import type { Source } from '../read/source';
import { child } from '../read/xml';
import { PARAGRAPH, type Sign } from './signs';

/** A piece of a paragraph in the file: one character, or something that the sheet doesn't show. */
export interface Part {
  /** The character that the sheet shows for it, or "". */
  text: string;
  sign?: Sign;
  /** Missing for elements between runs. */
  run?: Element;
  /** The element, unless it is a letter. */
  node?: Element;
  /** The links, insertions, content controls and the like around it, outermost first. */
  around: Element[];
  /** Set for the page break of the property "page break before". */
  isBefore?: boolean;
}

const AROUND = /^(?:hyperlink|ins|moveTo|smartTag|fldSimple|customXml|dir|bdo|sdt|sdtContent|AlternateContent|Choice)$/;
/** Elements that describe the one around them, and aren't content. */
export const PROPERTIES = /Pr$|^(?:fldData|Fallback)$/;

function* partsIn(parent: Element, around: Element[], source: Source): Generator<Part> {
  for (const element of parent.children) {
    if (PROPERTIES.test(element.localName)) continue;
    if (AROUND.test(element.localName)) yield* partsIn(element, [...around, element], source);
    else if (element.localName === 'r') {
      for (const node of element.children) {
        if (PROPERTIES.test(node.localName)) continue;
        const text = textOfPart(node, element, source);
        if (node.localName !== 't' || !text) yield { text, run: element, node, around };
        else for (const letter of text) yield { text: letter, run: element, around };
      }
    } else yield { text: textOfPart(element, element, source), node: element, around };
  }
}

/** The parts of a paragraph with the signs that the sheet had for them, and its end. Undefined when the two don't match. */
export function partsOf(paragraph: Element, signs: readonly Sign[], source: Source): Part[] | undefined {
  const parts = [...partsIn(paragraph, [], source)];
  const shown = parts.filter(({ text }) => text);
  // The sheet drops a line break at the end.
  if (shown.at(-1)?.text === '\n' && shown.length > signs.length) shown.pop()!.text = '';
  const before: Part[] = [];
  if (signs.length > shown.length && signs[0].text === '\f' && child(child(paragraph, 'pPr'), 'pageBreakBefore'))
    before.push({ text: '\f', sign: signs[0], around: [], isBefore: true });
  const texts = signs.slice(before.length);
  if (texts.length !== shown.length || texts.some(({ text }, i) => text[0] !== shown[i].text[0])) return undefined;
  for (const [i, part] of shown.entries()) part.sign = texts[i];
  return [...before, ...parts, { text: PARAGRAPH, sign: { text: PARAGRAPH, format: {}, link: '' }, around: [] }];
}
