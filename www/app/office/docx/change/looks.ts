/*
 * Works out which kinds of formatting differ between two states of a text and rewrites only those
 * properties of a run. One table gives the property names for each kind, so comparison and
 * rewriting cover the same kinds.
 */
import type { Format } from '../write/format';
import { formatXml } from '../write/runs';
import { elementsOf, propertiesOf, removeProperties, setProperty } from './xml';

/** The run properties for each kind of formatting, and how to turn it off where a style turns it on. */
const LOOKS: { [name in keyof Format]?: { names: string[]; off?: string } } = {
  bold: { names: ['b', 'bCs'], off: '<w:b w:val="0"/><w:bCs w:val="0"/>' },
  italic: { names: ['i', 'iCs'], off: '<w:i w:val="0"/><w:iCs w:val="0"/>' },
  underline: { names: ['u'], off: '<w:u w:val="none"/>' },
  strike: { names: ['strike', 'dstrike'], off: '<w:strike w:val="0"/>' },
  position: { names: ['vertAlign'], off: '<w:vertAlign w:val="baseline"/>' },
  colour: { names: ['color'] },
  background: { names: ['highlight', 'shd'] },
  size: { names: ['sz', 'szCs'] },
  font: { names: ['rFonts'] },
};

export const sameFormat = (one: Format, other: Format): boolean =>
  Object.keys(LOOKS).every((name) => !differs(one, other, name as keyof Format));

/**
 * Undefined, false and an empty string all count as not set.
 */
const differs = (one: Format, other: Format, name: keyof Format): boolean => (one[name] || undefined) !== (other[name] || undefined);

/** Changes only the formatting that the user has changed. */
export function restyle(run: Element, before: Format, after: Format): void {
  for (const [key, { names, off }] of Object.entries(LOOKS)) {
    const name = key as keyof Format;
    if (!differs(before, after, name)) continue;
    const properties = propertiesOf(run);
    removeProperties(properties, ...names);
    // Bold switched off gives `b` and `bCs` with the value 0, so that a bold style doesn't show
    // through. A colour has no such form, so its properties are just removed.
    const xml = after[name] ? formatXml({ [name]: after[name] }) : off && `<w:rPr>${off}</w:rPr>`;
    // `children` is a live list: moving a node out of it would make the loop skip the next one, so
    // copies are handed over.
    for (const made of xml ? elementsOf(xml, run)[0].children : []) setProperty(properties, made.cloneNode(true) as Element);
  }
}
