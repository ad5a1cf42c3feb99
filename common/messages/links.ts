/**
 * What in a text is code, a custom emoji or a link. Whoever draws texts, makes them or looks for links in them asks here: what
 * the application opens and the filters of a group don't know would get past them.
 */
export type Piece =
  | { kind: 'block' | 'code'; words: string }
  | { kind: 'emoji'; id: string; fallback: string }
  | { kind: 'link'; address: string; label: string };

/** Begins what stands for a finished piece. It is a noncharacter, which no keyboard types. */
export const HELD = '\uFDD0';
const RESERVED = /[\uFDD0-\uFDEF]/g;

const CODE_BLOCK = /```(?:[a-z\d]{1,12}\n)?((?:(?!```)[\s\S])+)```/gi;
const CODE = /`([^`\n\uFDD0]{1,500})`/g;
export const LABELLED = /\[([^\]\n\uFDD0]{1,200})\]\((https?:\/\/[^\s)\uFDD0]{3,500})\)/g;
/** The bound is above every emoji that there is: endless chains of them would stop the page for seconds. */
const CUSTOM_EMOJI =
  /(\p{Extended_Pictographic}(?:[\uFE0F\u{1F3FB}-\u{1F3FF}]|\u200D\p{Extended_Pictographic}){0,20})?\u{E0065}([\u{E0030}-\u{E0039}]{1,10})\u{E007F}/gu;
/** With the marks of punctuation after it. */
export const ADDRESS = /https?:\/\/[^\s<\uFDD0]+/g;
const MARKERS = ['**', '__', '~~', '||'];

/** Where an address ends: a mark of punctuation or the closing half of a marker around it is not part of it. */
function addressEnd(address: string, text: string, at: number): number {
  const before = text.slice(text.lastIndexOf('\n', at) + 1, at);
  let end = address.length;
  /** Brackets that are closed, and weren't opened within it. The others belong to it, as in the address of an article. */
  let closed = address.split(')').length - address.split('(').length;
  for (;;) {
    if (address[end - 1] === ')' && closed-- <= 0) return end;
    if (MARKERS.some((sign) => address.endsWith(sign, end) && before.includes(sign))) end -= 2;
    else if (/[.,:;"')\]!?>»”]/.test(address[end - 1])) end--;
    else return end;
  }
}

/** The text with each piece replaced by what `hold` gives for it, which begins with `HELD`. */
export const setAside = (text: string, hold: (piece: Piece) => string): string =>
  text
    .replace(RESERVED, '')
    .replace(CODE_BLOCK, (_, words: string) => hold({ kind: 'block', words }))
    .replace(CODE, (_, words: string) => hold({ kind: 'code', words }))
    .replace(LABELLED, (_, label: string, address: string) => hold({ kind: 'link', address, label }))
    .replace(CUSTOM_EMOJI, (_, fallback: string | undefined, digits: string) => {
      const id = Array.from(digits, (digit) => (digit.codePointAt(0) as number) - 0xe0030).join('');
      return hold({ kind: 'emoji', id, fallback: fallback ?? '🙂' });
    })
    .replace(ADDRESS, (found, at: number, whole: string) => {
      const end = addressEnd(found, whole, at);
      const address = found.slice(0, end);
      return /:\/\/./.test(address) ? hold({ kind: 'link', address, label: address }) + found.slice(end) : found;
    });
