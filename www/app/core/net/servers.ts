import type { HealthInfo } from '#common/types';
import { bus } from '../bus';
import { ls } from '../ls';
import { inApp } from '../platform';

/** Used when the start page has no configuration: the main address, the web site, a regional node. */
const BUILT_IN = ['https://api.vantiro.example', 'https://vantiro.example', 'https://eu.vantiro.example'];

const unique = (list: string[]): string[] => [...new Set(list)];
const bare = (address: string): string => address.replace(/\/+$/, '');

const mirrors = (): string[] =>
  [ls.get<unknown>('mirrors'), ls.get<unknown>('mirrors_srv')]
    .flat()
    .filter((entry) => typeof entry === 'string' && /^https?:\/\/[\w.\-:[\]]+$/.test(entry)) as string[];

const configured = (window.QUORVEX_SERVERS ?? BUILT_IN).map(bare);
const inBrowser = !inApp && /^https?:$/.test(location.protocol);
const siteHost = configured[1] ? new URL(configured[1]).host : '';

/** The address in links to people, posts and invitations. */
export const SITE = configured[1] ?? configured[0] ?? location.origin;

/** The full address of an invitation, which the service may give without a host. */
export const inviteAddress = (link: string | null | undefined): string => (link ? new URL(link, SITE).href : '');

/** Whether this is the service's main address, with or without "www." or "api.". */
export const onMainDomain = (address: string): boolean => {
  const { protocol, host } = new URL(address);
  return !!siteHost && protocol === 'https:' && host.replace(/^(www|api)\./, '') === siteHost.replace(/^(www|api)\./, '');
};
export const mainSite = inBrowser && onMainDomain(location.origin);

/** The addresses that are tried when requests fail. */
export const SERVERS = unique([...(inBrowser ? [location.origin] : []), ...configured, ...mirrors().map(bare)]);

/** Also has the mirrors that the service has announced since the start. */
export const allServers = (): string[] => unique([...SERVERS, ...mirrors()]);

ls.del('server');

const detectServer = (): string => {
  const known = allServers();
  const pin = ls.get<string | null>('server_pin');
  if (pin && known.includes(pin)) return pin;
  if (inBrowser && !mainSite) return location.origin;
  const last = ls.get<string | null>('server_ok');
  if (last && known.includes(last)) return last;
  return inBrowser ? location.origin : SERVERS[0];
};

/** The address of the service in use, without a slash at its end. */
export let SERVER = detectServer();

export function setServer(address: string | null | undefined): void {
  if (!address) return;
  SERVER = address;
  ls.set('server_ok', address);
  bus.emit('server:changed', address);
}

/** The address of the realtime channel. */
export const socketBase = (): string =>
  bare(window.VANTIRO_WS_URL && onMainDomain(SERVER) ? window.VANTIRO_WS_URL : SERVER.replace(/^http/, 'ws'));

export const askHealth = async (address: string, ms: number, query = ''): Promise<HealthInfo | null> => {
  try {
    const answer = await fetch(`${address}/api/health${query}`, { cache: 'no-store', signal: AbortSignal.timeout(ms) });
    return answer.ok ? ((await answer.json()) as HealthInfo) : null;
  } catch {
    return null;
  }
};

export const keepMirrors = (info: { mirrors?: string[] } | null): void => {
  if (Array.isArray(info?.mirrors)) ls.set('mirrors_srv', info.mirrors.slice(0, 10));
};

const answers = async (address: string): Promise<boolean> => {
  const info = await askHealth(address, 5000);
  keepMirrors(info);
  return info?.ok === true;
};

let search: Promise<string | null> | null = null;

/** Finds a working address when requests fail. Within 3 seconds, all callers share one search. */
export function findServer(): Promise<string | null> {
  search ??= lookAround().finally(() => {
    setTimeout(() => {
      search = null;
    }, 3000);
  });
  return search;
}

async function lookAround(): Promise<string | null> {
  if (await answers(SERVER)) return SERVER;
  const others = SERVERS.filter((address) => address !== SERVER);
  const working = await Promise.all(others.map(answers));
  const found = others[working.indexOf(true)] ?? null;
  setServer(found);
  return found;
}

/** Calls and uploads that would break if the client changed to another server. */
export const holdingServer = new Set<'call' | 'uploads'>();
