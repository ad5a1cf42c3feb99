import { HELD, setAside } from '#common/messages/links';

/** The name of a site as people write it, without a protocol. Nobody can tap it, but everybody knows what to do with it. */
const NAME = /(?:https?:\/\/|(?<![\p{L}\d@./-]))((?:[\p{L}\d-]+\.)+(?:[a-z]{2,}|рф)(?![\p{L}\d])(?:\/[^\s]*)?)/giu;

export interface Site {
  /** As browsers read it, without "www": empty where they can't. */
  host: string;
  path: string;
}

/** Where an address leads. */
export function siteOf(address: string): Site {
  const { hostname = '', pathname = '', search = '' } = URL.canParse(address) ? new URL(address) : {};
  return { host: hostname.replace(/^www\./, ''), path: pathname + search };
}

/** The sites to which a text leads: those that the application opens, and those that are only named. */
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
