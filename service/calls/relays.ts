import { createHmac } from 'node:crypto';
import type { IceServers } from '#common/records/calls';

/** Passwords for relays are valid for so many seconds. */
const VALID = 24 * 3600;

/**
 * STUN and TURN servers from ICE_URLS, through which devices in different networks connect. TURN servers (`turn:`) share ICE_SECRET
 * with the service, which makes a password for one account and one day.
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
