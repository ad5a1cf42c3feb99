import { bus } from '../bus';
import { vault } from '../device/vault';
import { ls } from '../ls';
import { native } from '../platform';
import { SERVER } from './servers';

/** The session's bearer token, null when signed out. */
export let token: string | null = null;

/** The token that lies on this device. Another tab may have changed it. */
export const storedToken = async (): Promise<string | null> => ls.get<string | null>('token') ?? vault.get<string>('token');

const loading = storedToken().then((kept) => {
  token ??= kept;
  // The last visit may have ended before it was sealed.
  if (kept && ls.get('token')) void store(kept);
});

/** Resolves once the token of the last visit is known. */
export const tokenReady = (): Promise<void> => loading;

let storing: Promise<unknown> = loading;
/** What was last given to be stored. */
let newest: string | null = null;

function store(value: string | null): Promise<unknown> {
  newest = value;
  storing = storing.then(async () => {
    if (!value) return vault.del('token');
    if (newest === value && (await vault.set('token', value)) && ls.get('token') === value) ls.del('token');
  });
  return storing;
}

/** Changes with every token that is stored here, so that a page can tell whether the device still belongs to its user. */
const MARK = 'session';
let mark = ls.get<number | null>(MARK);

/** Whether what is kept on this device is still that of the page's own user, and not of one who signed in in another tab. */
export const isCurrent = (): boolean => ls.get(MARK) === mark;

/** Has the pages that load from now on begin with this token. The present one goes on with its own. */
export async function keepToken(value: string | null): Promise<void> {
  ls.set(MARK, Math.random());
  // Sealing it takes the browser a moment, in which the page may be loaded anew. Until then it lies in plain sight, and so it
  // does for good where there is nothing to keep it safe.
  if (value) ls.set('token', value);
  else ls.del('token');
  await store(value);
}

/** Takes another token. The answer comes once it is stored. */
export function setToken(value: string | null): Promise<void> {
  token = value;
  syncNativeAuth();
  const kept = keepToken(value);
  mark = ls.get(MARK);
  return kept;
}

/** Lets the native side receive messages and calls while the page sleeps. */
export const syncNativeAuth = (): void => native('setAuth', token ? SERVER : '', token ?? '');

bus.on('server:changed', () => setTimeout(syncNativeAuth));
