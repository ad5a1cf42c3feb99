import { bus } from '../bus';
import { vault } from '../device/vault';
import { ls } from '../ls';
import { native } from '../platform';
import { SERVER } from './servers';

/** The token of the session, null when signed out. */
export let token: string | null = null;

/** The token on this device. Another tab may have changed it. */
export const storedToken = async (): Promise<string | null> => ls.get<string | null>('token') ?? vault.get<string>('token');

const loading = storedToken().then((kept) => {
  token ??= kept;
  // The last visit ended before the token was in the vault.
  if (kept && ls.get('token')) void store(kept);
});

/** Resolves when `token` has been read from the device. */
export const tokenReady = (): Promise<void> => loading;

let storing: Promise<unknown> = loading;
let newest: string | null = null;

function store(value: string | null): Promise<unknown> {
  newest = value;
  storing = storing.then(async () => {
    if (!value) return vault.del('token');
    if (newest === value && (await vault.set('token', value)) && ls.get('token') === value) ls.del('token');
  });
  return storing;
}

/** Changes with every stored token. So a page can tell whether somebody else has signed in in another tab. */
const MARK = 'session';
let mark = ls.get<number | null>(MARK);

/** Whether the data on this device still belong to the user of this page. */
export const isCurrent = (): boolean => ls.get(MARK) === mark;

/** Stores a token for the pages that load from now on. This page keeps its own. */
export async function keepToken(value: string | null): Promise<void> {
  ls.set(MARK, Math.random());
  // Encrypting takes a moment, in which the page may be reloaded. So the token is in plain local storage first, and stays there where the
  // vault keeps nothing.
  if (value) ls.set('token', value);
  else ls.del('token');
  await store(value);
}

/** Changes the token of this page. Resolves when it is stored. */
export function setToken(value: string | null): Promise<void> {
  token = value;
  syncNativeAuth();
  const kept = keepToken(value);
  mark = ls.get(MARK);
  return kept;
}

/** Lets the native app receive messages and calls while the page sleeps. */
export const syncNativeAuth = (): void => native('setAuth', token ? SERVER : '', token ?? '');

bus.on('server:changed', () => setTimeout(syncNativeAuth));
