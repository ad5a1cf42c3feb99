import type { Me } from '#common/types';
import { vault } from '../device/vault';
import { ls, lsPlain } from '../ls';
import { token } from '../net/session';
import { state } from '../state';

/** An account that is signed in on this device. */
export interface SavedAccount extends Pick<Me, 'id' | 'name' | 'username' | 'avatar' | 'color' | 'premium'> {
  token: string;
}

/** The token lies in the vault. Earlier versions kept it in this record. */
type KeptAccount = Omit<SavedAccount, 'token'> & { token?: string };

const LIST = 'accounts';
const vaultName = (id: number): string => `account_${id}`;

const entries = (): KeptAccount[] => {
  const kept = ls.get<unknown>(LIST);
  return Array.isArray(kept) ? kept.filter((entry) => typeof entry?.id === 'number') : [];
};

/** The accounts signed in on this device, the last saved first. */
export async function list(): Promise<SavedAccount[]> {
  const found = await Promise.all(
    entries().map(async (entry): Promise<SavedAccount | null> => {
      if (entry.token) await vault.set(vaultName(entry.id), entry.token);
      const kept = entry.token ?? (await vault.get<string>(vaultName(entry.id)));
      return kept ? { ...entry, token: kept } : null;
    }),
  );
  return found.filter((entry) => entry !== null);
}

const save = (accounts: readonly SavedAccount[]): void =>
  ls.set(
    LIST,
    accounts.map(({ token: _, ...entry }) => entry),
  );

/** Keeps the signed-in account, so that the user can switch back to it. Returns all accounts. */
export async function saveCurrent(): Promise<SavedAccount[]> {
  const { me } = state;
  const others = (await list()).filter(({ id }) => id !== me?.id);
  if (!me || !token) return others;
  const { id, name, username, avatar = null, color = 0, premium = false } = me;
  const accounts = [{ id, token, name, username, avatar, color, premium }, ...others];
  await vault.set(vaultName(id), token);
  save(accounts);
  return accounts;
}

/** Forgets the account that signs out. Returns the others. */
export async function removeCurrent(): Promise<SavedAccount[]> {
  const all = await list();
  const isGone = (account: SavedAccount) => account.id === state.me?.id || account.token === token;
  const rest = all.filter((account) => !isGone(account));
  save(rest);
  for (const { id } of all.filter(isGone)) await vault.del(vaultName(id));
  return rest;
}

export const MAX_FREE = 2;
export const MAX_PREMIUM = 5;

export const maxAccounts = (): number => (state.me?.premium ? MAX_PREMIUM : MAX_FREE);

/** Keys of what an account used lately. While another account is signed in, they are kept as `key_<id>`. */
const HABITS = ['recent_emoji', 'recent_stickers', 'st_pack', 'shop_bgs', 'shop_names'];

const DRAFT = 'draft_';
/** The service brings back most drafts. Those of secret chats and topics, edits, posts and comments are on this device alone. */
const onlyHere = (key: string): boolean =>
  /_t|^draft_(?:edit|post|comment)/.test(key) || state.chats.get(Number(/\d+/.exec(key)))?.type === 'secret';

/** Puts away the drafts of one account, and brings back those of the other. */
function swapDrafts(from?: number, to?: number): void {
  const begun = ls.keys(DRAFT);
  const waiting = begun.filter(onlyHere).map((key) => [key, ls.get(key)]);
  for (const key of begun) ls.del(key);
  if (from && waiting.length) ls.set(`drafts_${from}`, waiting);
  if (!to) return;
  for (const [key, draft] of ls.get<[string, unknown][]>(`drafts_${to}`, [])) ls.set(key, draft);
  ls.del(`drafts_${to}`);
}

export function swapHabits(from?: number, to?: number): void {
  swapDrafts(from, to);
  // The next account must not see what was typed into a bot's terminal.
  lsPlain.del('ds_hist');
  for (const key of HABITS) {
    const old = ls.get<unknown>(key);
    if (from && old) ls.set(`${key}_${from}`, old);
    const own = to ? ls.get<unknown>(`${key}_${to}`) : null;
    if (own) ls.set(key, own);
    else ls.del(key);
  }
}
