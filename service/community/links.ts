/** An address as people write it, with or without the protocol. */
const ADDRESS = /(?:https?:\/\/|(?<![\p{L}\d@./-]))((?:[\p{L}\d-]+\.)+(?:[a-z]{2,}|рф))(?![\p{L}\d])(\/[^\s]*)?/giu;

/** The sites to which a text leads, with the path on each. */
export const linksIn = (text = ''): { host: string; path: string }[] =>
  [...text.matchAll(ADDRESS)].map(([, host, path = '']) => ({ host: host.toLowerCase().replace(/^www\./, ''), path }));
