/*
 * Turns environment variables into the settings of the service. Those listed in KINDS are tested
 * first, and one that doesn't fit stops the start with an Obstacle that names it; only then are
 * values converted.
 */
import { Obstacle } from './base/obstacle';
import type { Settings } from './main';

/**
 * 65535 passes and 65536 doesn't. The pattern keeps out forms such as 1e3 or -1, which Number
 * would accept.
 */
const isPort = (text: string): boolean => /^\d{1,5}$/.test(text) && Number(text) < 65_536;
const address =
  (...protocols: string[]) =>
  (text: string): boolean =>
    protocols.some((protocol) => text.startsWith(`${protocol}://`)) && URL.canParse(text);
const web = address('http', 'https');

/** Settings from the environment that are checked at the start, each with an example for the error message. */
const KINDS: Record<string, [fits: (text: string) => boolean, example: string]> = {
  PORT: [isPort, '8080'],
  PROXIES: [(text) => /^\d{1,2}$/.test(text), '1'],
  ADDRESS: [web, 'https://chat.example'],
  SMTP_PORT: [isPort, '587'],
  MEDIA_URL: [address('ws', 'wss', 'http', 'https'), 'wss://media.example'],
  TRANSLATE_URL: [web, 'http://localhost:5000'],
  TRANSCRIBE_URL: [web, 'http://localhost:9000'],
};

/** Reads the settings of the service from the environment. */
export function settingsFrom(env: Record<string, string | undefined>): Settings {
  for (const [name, [fits, example]] of Object.entries(KINDS)) {
    const text = env[name];
    // An empty variable counts as unset, here and below, so an empty PORT gives undefined and not
    // port 0.
    if (text && !fits(text)) throw new Obstacle(`${name}=${text} can't be understood. It looks like this: ${name}=${example}`);
  }
  const { PORT, HOST, DATA, ADDRESS, PROXIES, RESTORE, NEW_KEY } = env;
  return {
    port: PORT ? Number(PORT) : undefined,
    host: HOST || undefined,
    data: DATA || undefined,
    address: ADDRESS || undefined,
    proxies: Number(PROXIES) || 0,
    restore: RESTORE || undefined,
    newKey: !!NEW_KEY,
  };
}
