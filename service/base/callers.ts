import type { IncomingMessage } from 'node:http';

/** Where a request comes from, and how its sender reaches the service. */
export interface Caller {
  /** The sender's IP address. */
  ip: string;
  /** How links to the service begin: `https://chat.example`. */
  site: string;
}

/** Node.js gives IPv4 addresses as `::ffff:1.2.3.4`. */
const plain = (address = ''): string => address.trim().replace(/^::ffff:/, '');

/**
 * Each proxy adds the address that it heard from to the end of `x-forwarded-for`. Only the last `proxies` entries are trusted: the
 * sender may have written the rest. Without a public address, links use the host that the request was sent to.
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
