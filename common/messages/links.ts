/**
 * Finds code, custom emoji and links in texts. Everything that draws texts or checks their links uses this: otherwise a link that
 * the application opens could get past a group's filters.
 */
export type Piece =
  | { kind: 'block' | 'code'; words: string }
  | { kind: 'emoji'; id: string; fallback: string }
  | { kind: 'link'; address: string; label: string };

/** Marks the place of a piece in a text. It is a Unicode noncharacter, which no keyboard types. */
export const HELD = '\uFDD0';
const RESERVED = /[\uFDD0-\uFDEF]/g;

const CODE_BLOCK = /```(?:[a-z\d]{1,12}\n)?((?:(?!```)[\s\S])+)```/gi;
const CODE = /`([^`\n\uFDD0]{1,500})`/g;
export const LABELLED = /\[([^\]\n\uFDD0]{1,200})\]\((https?:\/\/[^\s)\uFDD0]{3,500})\)/g;
/** The limit is above any real emoji: without it, a very long chain would block the page for seconds. */
const CUSTOM_EMOJI =
  /(\p{Extended_Pictographic}(?:[\uFE0F\u{1F3FB}-\u{1F3FF}]|\u200D\p{Extended_Pictographic}){0,20})?\u{E0065}([\u{E0030}-\u{E0039}]{1,10})\u{E007F}/gu;
/** May include punctuation at the end, see `addressEnd`. */
export const ADDRESS = /https?:\/\/[^\s<\uFDD0]+/g;
const MARKERS = ['**', '__', '~~', '||'];

/** The length of an address without the punctuation and the closing markers after it. */
function addressEnd(address: string, text: string, at: number): number {
  const before = text.slice(text.lastIndexOf('\n', at) + 1, at);
  let end = address.length;
  /** Closing brackets without an opening one in the address. The others belong to it, as in links to articles. */
  let closed = address.split(')').length - address.split('(').length;
  for (;;) {
    if (address[end - 1] === ')' && closed-- <= 0) return end;
    if (MARKERS.some((sign) => address.endsWith(sign, end) && before.includes(sign))) end -= 2;
    else if (/[.,:;"')\]!?>»”]/.test(address[end - 1])) end--;
    else return end;
  }
}

/** An address in a label, with or without its scheme. A whole label may be the bare name of a site. */
const NAMED = /(?:https?:\/\/|www\.)[^\s/?#]+[^\s?#]*|^\s*[\p{L}\d-]+(?:\.[\p{L}\d-]+)*\.\p{L}{2,}(?:\/\S*)?\s*$/giu;
/** Characters that nobody sees, which could keep an address from being recognised. */
const UNSEEN = /\p{Cf}/gu;

function siteOf(address: string): [host: string, path: string] {
  const whole = /^https?:/i.test(address) ? address : `https://${address}`;
  if (!URL.canParse(whole)) return ['', ''];
  const { hostname, pathname } = new URL(whole);
  return [hostname.replace(/^www\./, ''), pathname.replace(/\/$/, '')];
}

/** The label of a link as people see it. If it names another address than the link's, they see the real one. */
export function honestLabel(label: string, address: string): string {
  const [host, path] = siteOf(address);
  const named = label.replace(UNSEEN, '').match(NAMED) ?? [];
  const isTrue = named.every((one) => {
    const [site, place] = siteOf(one.trim());
    return site === host && path.startsWith(place);
  });
  return isTrue ? label : address;
}

/** Replaces each piece of a text by what `hold` returns for it, which begins with `HELD`. */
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
