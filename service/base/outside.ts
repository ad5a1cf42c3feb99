import { Resolver } from 'node:dns/promises';
import { type IncomingMessage, request as plain } from 'node:http';
import { request as secured } from 'node:https';
import { BlockList, isIP, type LookupFunction } from 'node:net';
import os from 'node:os';
import { Refusal, refuse } from './refusal';

/**
 * Requests to addresses that users name, as webhooks or links. They reach the open internet, never this machine or its network. The
 * address is checked after the DNS lookup, and again at every redirect.
 */

const INTERNAL = new BlockList();
for (const [net, bits] of [
  ...([
    ['0.0.0.0', 8],
    ['10.0.0.0', 8],
    ['100.64.0.0', 10],
    ['127.0.0.0', 8],
    ['169.254.0.0', 16],
    ['172.16.0.0', 12],
  ] as const),
  ...([
    ['192.0.0.0', 24],
    ['192.0.2.0', 24],
    ['192.88.99.0', 24],
    ['192.168.0.0', 16],
    ['198.18.0.0', 15],
  ] as const),
  ...([
    ['198.51.100.0', 24],
    ['203.0.113.0', 24],
    ['224.0.0.0', 4],
    ['240.0.0.0', 4],
  ] as const),
])
  INTERNAL.addSubnet(net, bits, 'ipv4');
/** IPv6 addresses of the open internet, without the ranges that lead to IPv4 addresses. */
const OPEN = new BlockList();
OPEN.addSubnet('2000::', 3, 'ipv6');
for (const [net, bits] of [
  ['2001::', 23],
  ['2001:db8::', 32],
  ['2002::', 16],
  ['3fff::', 20],
] as const)
  INTERNAL.addSubnet(net, bits, 'ipv6');

/**
 * This machine's own addresses, public ones too: a program here may trust requests from them. Read each time, since they can
 * change.
 */
function isOwn(address: string): boolean {
  const own = new BlockList();
  for (const { address, family } of Object.values(os.networkInterfaces()).flatMap((found) => found ?? []))
    own.addAddress(address, family === 'IPv4' ? 'ipv4' : 'ipv6');
  return own.check(address, isIP(address) === 4 ? 'ipv4' : 'ipv6');
}

const isOpen = (address: string): boolean =>
  !isOwn(address) &&
  (isIP(address) === 4 ? !INTERNAL.check(address, 'ipv4') : OPEN.check(address, 'ipv6') && !INTERNAL.check(address, 'ipv6'));

const FORBIDDEN = 'Этот адрес недоступен: он не в интернете';
const REDIRECTS = 5;

/** BOTS_REACH opens internal hosts: "localhost:3000 192.168.1.5:80". */
const isNamed = ({ host }: URL): boolean => !!process.env.BOTS_REACH?.split(/[\s,]+/).includes(host);

/** Headers that proxies set. A server behind the same proxy would believe them. */
const TOLD_BY_PROXIES = /^(?:host|forwarded|x-forwarded-.*|x-real-ip)$/i;

/** Asks the name servers itself. `dns.lookup` would block one of Node's few threads for files while a server is silent. */
const names = new Resolver({ timeout: 2000, tries: 2 });

async function addressesOf(name: string): Promise<{ address: string; family: number }[]> {
  // No name server knows `localhost`.
  if (/(?:^|\.)localhost\.?$/i.test(name)) refuse(403, FORBIDDEN);
  const [older, newer] = await Promise.allSettled([names.resolve4(name), names.resolve6(name)]);
  if (older.status === 'rejected' && newer.status === 'rejected') throw older.reason;
  const found = [older, newer].flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : []));
  const open = found.filter(isOpen).map((address) => ({ address, family: isIP(address) }));
  return open.length ? open : refuse(403, FORBIDDEN);
}

const openOnly: LookupFunction = (name, options, done) => {
  addressesOf(name).then(
    (open) => (options.all ? done(null, open) : done(null, open[0].address, open[0].family)),
    (error) => done(error, '', 0),
  );
};

export interface Sent {
  method?: string;
  headers?: Record<string, string>;
  body?: string | Uint8Array;
  /** The largest answer in bytes; a larger one is an error. */
  most?: number;
  /** How many redirects to follow. */
  redirects?: number;
  /** In ms, for the whole request. */
  timeout?: number;
  /** This service's public address. Of it, only the sites of bots can be reached. */
  site?: string;
}

export interface Reached {
  /** The address after all redirects. */
  url: string;
  status: number;
  headers: Record<string, string>;
  bytes: Buffer;
}

/** Sends a request into the internet. Refuses, in words for the user, when there is no answer. */
export async function reach(address: string, sent?: Sent): Promise<Reached> {
  const { parts, ...answer } = await stream(address, sent);
  const bytes: Buffer[] = [];
  for await (const part of parts) bytes.push(part);
  return { ...answer, bytes: Buffer.concat(bytes) };
}

/** `reach` for large answers: gives their bytes as they arrive. */
export async function stream(address: string, sent: Sent = {}): Promise<Omit<Reached, 'bytes'> & { parts: AsyncIterable<Buffer> }> {
  const signal = AbortSignal.timeout(sent.timeout ?? 15_000);
  let { method = 'GET', headers = {}, body, most = 10 << 20 } = sent;
  let url = URL.parse(address);
  for (let left = sent.redirects ?? REDIRECTS; ; left--) {
    if (!url || !/^https?:$/.test(url.protocol)) refuse(400, 'Адрес должен начинаться с https:// или http://');
    const ownSite = url.origin === sent.site && url.pathname.startsWith('/b/');
    if (ownSite) headers = Object.fromEntries(Object.entries(headers).filter(([name]) => !TOLD_BY_PROXIES.test(name)));
    const answer = await send(url, method, headers, body, signal, ownSite || isNamed(url));
    const status = answer.statusCode ?? 0;
    const { location } = answer.headers;
    if (![301, 302, 303, 307, 308].includes(status) || !location) {
      return {
        url: url.href,
        status,
        headers: Object.fromEntries(Object.entries(answer.headers).map(([name, value]) => [name, String(value)])),
        parts: partsOf(answer, most),
      };
    }
    answer.destroy();
    if (!left) refuse(502, sent.redirects === 0 ? 'Адрес перенаправляет на другой' : 'Слишком много перенаправлений');
    const next = URL.parse(location, url);
    // Another server must not get the credentials.
    if (next?.origin !== url.origin)
      headers = Object.fromEntries(Object.entries(headers).filter(([name]) => !/^(?:authorization|cookie)$/i.test(name)));
    if (status === 303 || (status < 303 && method === 'POST')) {
      method = 'GET';
      body = undefined;
      headers = Object.fromEntries(Object.entries(headers).filter(([name]) => !/^content-/i.test(name)));
    }
    url = next;
  }
}

const asRefusal = (error: unknown): Refusal => {
  if (error instanceof Refusal) return error;
  const { code, name } = error as NodeJS.ErrnoException;
  return new Refusal(
    502,
    name === 'TimeoutError' || name === 'AbortError' ? 'Адрес не ответил вовремя' : `Адрес не отвечает${code ? `: ${code}` : ''}`,
  );
};

function send(
  url: URL,
  method: string,
  headers: Record<string, string>,
  body: Sent['body'],
  signal: AbortSignal,
  named: boolean,
): Promise<IncomingMessage> {
  // An IP address needs no lookup, so it is checked here.
  const host = url.hostname.replace(/^\[|\]$/g, '');
  if (!named && isIP(host) && !isOpen(host)) refuse(403, FORBIDDEN);
  const request = url.protocol === 'https:' ? secured : plain;
  return new Promise((done, fail) => {
    try {
      const length = body === undefined ? undefined : { 'Content-Length': String(Buffer.byteLength(body)) };
      const options = { method, headers: { ...headers, ...length }, signal, agent: false, ...(!named && { lookup: openOnly }) };
      request(url, options, done)
        .on('error', (error) => fail(asRefusal(error)))
        .end(body);
    } catch (error) {
      // The header or method is invalid.
      fail(new Refusal(400, error instanceof Error ? error.message : 'Неверный запрос'));
    }
  });
}

async function* partsOf(answer: IncomingMessage, most: number): AsyncGenerator<Buffer> {
  let size = 0;
  try {
    for await (const part of answer as AsyncIterable<Buffer>) {
      size += part.length;
      if (size > most) refuse(502, 'Ответ слишком велик');
      yield part;
    }
  } catch (error) {
    throw asRefusal(error);
  }
}
