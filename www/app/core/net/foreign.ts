import { allServers } from './servers';

const originOf = (address: string): string | undefined => (URL.canParse(address) ? new URL(address).origin : undefined);

/**
 * Whether a web page belongs neither to the application nor to its service. Only foreign pages may keep their origin in a frame: a page
 * of our own origin could read all that the application stores.
 */
export const isForeign = (address: string): boolean =>
  /^https?:/i.test(address) && !!originOf(address) && ![location.origin, ...allServers().map(originOf)].includes(originOf(address));
