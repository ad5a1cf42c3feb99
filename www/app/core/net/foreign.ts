import { allServers } from './servers';

const originOf = (address: string): string | undefined => (URL.canParse(address) ? new URL(address).origin : undefined);

/**
 * Whether a web page belongs neither to the application nor to its service. Only such a one may keep its own origin in a frame:
 * what the application keeps is in reach of every page that shares an origin with it. What can't be read is no such page.
 */
export const isForeign = (address: string): boolean =>
  /^https?:/i.test(address) && !!originOf(address) && ![location.origin, ...allServers().map(originOf)].includes(originOf(address));
