import { HELD, setAside } from '#common/messages/links';

/** A site without a protocol. It is no link, but people can type it. */
const NAME = /(?:https?:\/\/|(?<![\p{L}\d@./-]))((?:[\p{L}\d-]+\.)+(?:[a-z]{2,}|рф)(?![\p{L}\d])(?:\/[^\s]*)?)/giu;

export interface Site {
  /** As browsers read it, without "www". Empty if they can't. */
  host: string;
  path: string;
}

/** The site and path of an address. */
export function siteOf(address: string): Site {
  const { hostname = '', pathname = '', search = '' } = URL.canParse(address) ? new URL(address) : {};
  return { host: hostname.replace(/^www\./, ''), path: pathname + search };
}

/** All sites in a text, linked or only named. */
export function sitesIn(text = ''): Site[] {
  const links: string[] = [];
  const words: string[] = [];
  const rest = setAside(text, (piece) => {
    if (piece.kind === 'link') links.push(piece.address);
    if (piece.kind === 'link' && piece.label !== piece.address) words.push(piece.label);
    if (piece.kind === 'code' || piece.kind === 'block') words.push(piece.words);
    return HELD;
  });
  const named = [rest, ...words].flatMap((part) => [...part.matchAll(NAME)].map(([, name]) => `http://${name}`));
  return [...links, ...named].map(siteOf);
}
