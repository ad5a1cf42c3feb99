import type { IncomingMessage } from 'node:http';

/** Where a request comes from, and how its sender reaches the service. */
export interface Caller {
  /** The address in the network, as people know it. */
  ip: string;
  /** How links to the service begin: `https://chat.example`. */
  site: string;
}

/** An address as people know it. */
const plain = (address = ''): string => address.trim().replace(/^::ffff:/, '');

/**
 * Proxies before the service say who has come to them, each behind what it was told. So many of them are trusted; what stands
 * before that anybody may have written. Without a public address, links lead where the sender of the request is.
 */
export const callers =
  (url: string, isPublic: boolean, proxies: number) =>
  ({ headers, socket }: IncomingMessage): Caller => {
    const told = (name: string): string[] => (proxies ? String(headers[name] ?? '').split(',') : []);
    const way = [...told('x-forwarded-for').filter(Boolean), socket.remoteAddress];
    const protocols = told('x-forwarded-proto');
    const protocol = (protocols.at(-proxies) ?? protocols[0])?.trim() === 'https' ? 'https' : 'http';
    const host = /^[\w.:[\]-]+$/.exec(headers.host ?? '')?.[0];
    return { ip: plain(way.at(-1 - proxies) ?? way[0]), site: isPublic || !host ? url : `${protocol}://${host}` };
  };
