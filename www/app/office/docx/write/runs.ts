/*
 * Turns inline HTML nodes into WordprocessingML runs. The walk goes down the elements with a
 * Format that each element may adjust for its children, and text nodes become runs with the
 * properties of the format that reaches them. Line breaks and pictures end the descent. A link
 * registers its address with the References and wraps the runs of its children in a hyperlink that
 * carries the returned id.
 */
import { xmlEsc } from '../../xml';
import { isSafeLink } from '../links';
import { pictureXml } from './drawing';
import { type Format, formatInside } from './format';
import type { References } from './package';

const LINE_BREAK = '<w:r><w:br/></w:r>';
const LINK_COLOUR = '0563C1';

/**
 * Drops one closing break at most, so 'a<br><br>' still ends with an empty line. A break at the
 * end of a link stays, as the closing hyperlink tag follows it.
 */
export function lineXml(nodes: Iterable<Node>, format: Format, file: References): string {
  const xml = inlineXml(nodes, format, file);
  // Browsers need a line break to show an empty line.
  return xml.endsWith(LINE_BREAK) ? xml.slice(0, -LINE_BREAK.length) : xml;
}

function inlineXml(nodes: Iterable<Node>, format: Format, file: References): string {
  let xml = '';
  for (const node of nodes) {
    if (node.nodeType === Node.TEXT_NODE) xml += textXml(tidy(node.textContent!, !!format.keepsBlanks), format);
    else if (node.nodeType === Node.ELEMENT_NODE) xml += elementXml(node as HTMLElement, format, file);
  }
  return xml;
}

function elementXml(element: HTMLElement, around: Format, file: References): string {
  if (element.tagName === 'BR') return LINE_BREAK;
  if (element.tagName === 'IMG') return pictureXml(element, file);
  const format = formatInside(element, around);
  const address = addressOf(element);
  if (!address) return inlineXml(element.childNodes, format, file);
  const id = file.addLink(address);
  return `<w:hyperlink r:id="${id}">${inlineXml(element.childNodes, linked(format), file)}</w:hyperlink>`;
}

/** The address of a link. "" for other elements, and for links inside the document. */
export function addressOf(element: HTMLElement): string {
  // The attribute as written, not the resolved `href` property: there a "#part" would have the
  // address of the page in front and not be seen as internal.
  const address = element.tagName === 'A' ? (element.getAttribute('href') ?? '').trim() : '';
  return address.startsWith('#') || !isSafeLink(address) ? '' : address;
}

export const linked = (format: Format): Format => ({ ...format, underline: true, colour: format.colour ?? LINK_COLOUR });

/** Collapses whitespace as browsers do, but keeps tabs. */
export const tidy = (text: string, keepsBlanks: boolean): string =>
  text.replace(/\s+/g, (blanks) => {
    // Blanks with a line end are mere source layout: "\n\t\t" becomes one space, even with
    // `keepsBlanks`. Without a line end, tabs survive, and an em space counts as a tab too.
    const line = blanks.includes('\n') ? blanks.replace(/[ \t\r\n]+/g, ' ') : blanks;
    const tabbed = line.replaceAll('\u2003', '\t');
    return keepsBlanks || tabbed.includes('\t') ? tabbed : ' ';
  });

export function textXml(text: string, format: Format): string {
  const properties = formatXml(format);
  // "a\tb" gives three runs. An empty part gives none, so "\tb" starts with the tab itself.
  return text
    .split('\t')
    .map((part) => part && `<w:r>${properties}<w:t xml:space="preserve">${xmlEsc(part)}</w:t></w:r>`)
    .join('<w:r><w:tab/></w:r>');
}

export function formatXml(format: Format): string {
  const font = format.font && xmlEsc(format.font);
  const properties = [
    font && `<w:rFonts w:ascii="${font}" w:hAnsi="${font}" w:cs="${font}"/>`,
    format.bold && '<w:b/><w:bCs/>',
    format.italic && '<w:i/><w:iCs/>',
    format.strike && '<w:strike/>',
    format.colour && `<w:color w:val="${format.colour}"/>`,
    format.size && `<w:sz w:val="${format.size}"/><w:szCs w:val="${format.size}"/>`,
    format.background && `<w:shd w:val="clear" w:color="auto" w:fill="${format.background}"/>`,
    format.underline && '<w:u w:val="single"/>',
    format.position && `<w:vertAlign w:val="${format.position}"/>`,
  ];
  const xml = properties.filter(Boolean).join('');
  return xml && `<w:rPr>${xml}</w:rPr>`;
}
