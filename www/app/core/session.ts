import { bus } from './bus';
import { ls } from './ls';
import { native } from './platform';
import { SERVER } from './servers';
import { vault } from './vault';

/** The session's bearer token, null when signed out. */
export let token: string | null = null;

let stored: Promise<void> = loadToken();

async function loadToken(): Promise<void> {
  const old = ls.get<string | null>('token');
  if (old) {
    // An earlier version kept it in plain sight.
    await vault.set('token', old);
    ls.del('token');
  }
  const kept = old ?? (await vault.get<string>('token'));
  token ??= kept;
}

/** Resolves once the token of the last visit is known and every change of it is stored. */
export const tokenReady = (): Promise<void> => stored;

export function setToken(value: string | null): Promise<void> {
  token = value;
  syncNativeAuth();
  stored = stored.then(() => (value ? vault.set('token', value) : vault.del('token')));
  return stored;
}

/** Lets the native side receive messages and calls while the page sleeps. */
export const syncNativeAuth = (): void => native('setAuth', token ? SERVER : '', token ?? '');

bus.on('server:changed', () => setTimeout(syncNativeAuth));
