import type { Me } from '#common/types';
import { vault } from '../device/vault';
import { ls, lsPlain } from '../ls';
import { token } from '../net/session';
import { state } from '../state';

/** An account that is signed in on this device. */
export interface SavedAccount extends Pick<Me, 'id' | 'name' | 'username' | 'avatar' | 'color' | 'premium'> {
  token: string;
}

/** The token of an entry lies in the vault; an earlier version had it here. */
type Entry = Omit<SavedAccount, 'token'> & { token?: string };

const LIST = 'accounts';
const vaultName = (id: number): string => `account_${id}`;

const entries = (): Entry[] => {
  const kept = ls.get<unknown>(LIST);
  return Array.isArray(kept) ? kept.filter((entry) => typeof entry?.id === 'number') : [];
};

/** The accounts of this device, the one saved last first. */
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

/** Keeps the present account, so that one can come back to it. Answers all. */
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

/** Forgets the account that signs out, and answers those that are left. */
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

/** How many accounts may be here together. */
export const maxAccounts = (): number => (state.me?.premium ? MAX_PREMIUM : MAX_FREE);

/** What an account used lately: recent emoji, stickers and the like. While another account is signed in, it waits here. */
const HABITS = ['recent_emoji', 'recent_stickers', 'st_pack', 'shop_bgs', 'shop_names'];

const DRAFT = 'draft_';
/**
 * The service has most drafts and brings them back. Those of secret chats and topics, edits, posts and comments are on this
 * device alone.
 */
const onlyHere = (key: string): boolean =>
  /_t|^draft_(?:edit|post|comment)/.test(key) || state.chats.get(Number(/\d+/.exec(key)))?.type === 'secret';

/** Puts away what was begun under one account, and brings back what waits for the other. */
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
  // What was typed into a bot's terminal is nobody else's business.
  lsPlain.del('ds_hist');
  for (const key of HABITS) {
    const old = ls.get<unknown>(key);
    if (from && old) ls.set(`${key}_${from}`, old);
    const own = to ? ls.get<unknown>(`${key}_${to}`) : null;
    if (own) ls.set(key, own);
    else ls.del(key);
  }
}
