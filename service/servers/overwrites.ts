/*
 * Reads the permission exceptions of a channel or category from a request, and compares two sets
 * of them. Reading brings them into one form: known channel rights only, no duplicates, and no
 * right both allowed and denied in one entry. Comparing flattens each set into text lines and
 * looks for lines found on one side only.
 */
import { CHANNEL_RIGHTS, type Right } from '#common/chats/rights';
import type { Overwrite, Overwrites } from '#common/records/server';
import * as check from '../base/check';
import { refuse } from '../base/refusal';

const MOST = 500;

function entry(value: unknown): Overwrite {
  const sent = check.fields(value, 'Права');
  // Unknown rights are dropped silently; a missing list counts as empty.
  const keysOf = (list: unknown) => check.list(list ?? [], 'Права', 100).filter((key) => CHANNEL_RIGHTS.includes(key as Right)) as string[];
  const deny = [...new Set(keysOf(sent.deny))];
  // Denying wins: allow [a, b] with deny [b] becomes allow [a], deny [b].
  return { allow: [...new Set(keysOf(sent.allow))].filter((key) => !deny.includes(key)), deny };
}

/** Reads the exceptions of a channel or category from a request. */
export function overwritesFrom(value: unknown): Overwrites | null {
  if (value === null) return null;
  const sent = check.fields(value, 'Права');
  const all = (what: 'roles' | 'users') => {
    // Keys that aren't 1 to 15 digits are skipped and don't count towards the limit.
    const entries = Object.entries(check.fields(sent[what] ?? {}, 'Права')).filter(([id]) => /^\d{1,15}$/.test(id));
    if (entries.length > MOST) refuse(400, 'Слишком много отдельных прав');
    return Object.fromEntries(entries.map(([id, one]) => [id, entry(one)]));
  };
  return { everyone: entry(sent.everyone ?? {}), roles: all('roles'), users: all('users') };
}

/** All decisions in a set of exceptions, as "who allow right" or "who deny right". */
function decisions(set: Overwrites | null | undefined): Map<string, string> {
  const found = new Map<string, string>();
  const note = (who: string, { allow, deny }: Overwrite) => {
    for (const right of allow) found.set(`${who} allow ${right}`, right);
    for (const right of deny) found.set(`${who} deny ${right}`, right);
  };
  if (!set) return found;
  note('everyone', set.everyone);
  for (const what of ['roles', 'users'] as const) for (const [id, one] of Object.entries(set[what])) note(`${what} ${id}`, one);
  return found;
}

/** The rights about which two sets of exceptions differ. */
export function changedIn(before: Overwrites | null | undefined, after: Overwrites | null | undefined): Set<string> {
  const [was, is] = [decisions(before), decisions(after)];
  const only = (one: Map<string, string>, other: Map<string, string>) => [...one].filter(([line]) => !other.has(line));
  // If a role's "connect" goes from allow to deny, both lines differ, but the set names the right
  // once.
  return new Set([...only(was, is), ...only(is, was)].map(([, right]) => right));
}
