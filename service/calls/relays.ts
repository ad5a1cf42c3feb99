import { createHmac } from 'node:crypto';
import type { IceServers } from '#common/records/calls';

/** For how long a relay lets somebody in with the password that they were given, in s. */
const VALID = 24 * 3600;

/**
 * The servers through which devices in different networks find each other, where whoever runs the service has named some in
 * ICE_URLS. Relays (`turn:`) know ICE_SECRET and take passwords that are made of it for one account and one day.
 */
export function relaysFor(userId: number): IceServers {
  const { ICE_URLS = '', ICE_SECRET = '' } = process.env;
  const urls = ICE_URLS.split(/[\s,]+/).filter(Boolean);
  const turns = urls.filter((url) => /^turns?:/.test(url));
  const stuns = urls.filter((url) => !turns.includes(url));
  const username = `${Math.floor(Date.now() / 1000) + VALID}:${userId}`;
  const credential = createHmac('sha1', ICE_SECRET).update(username).digest('base64');
  return {
    iceServers: [...(stuns.length ? [{ urls: stuns }] : []), ...(turns.length ? [{ urls: turns, username, credential }] : [])],
    ttl: VALID,
  };
}
