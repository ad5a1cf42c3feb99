type Fields = Record<string, unknown>;

const isFields = (value: unknown): value is Fields => typeof value === 'object' && value !== null && !Array.isArray(value);

/** Makes values comparable: some records have 0 and 1 for flags, and null for missing fields. */
const plain = (value: unknown): unknown => (typeof value === 'boolean' ? Number(value) : (value ?? null));

export const isSame = (one: unknown, other: unknown): boolean => JSON.stringify(plain(one)) === JSON.stringify(plain(other));

/** Identifies an item of a list. */
const nameOf = (entry: unknown): unknown => (isFields(entry) ? (entry.id ?? JSON.stringify(entry)) : entry);

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

const byName = (list: unknown[]): Map<unknown, unknown> => new Map(list.map((entry) => [nameOf(entry), entry]));

function mergedLists(now: unknown[], seen: unknown[], wanted: unknown[]): unknown[] {
  const [there, had, has] = [now, seen, wanted].map(byName);
  const isLeft = (name: unknown) => had.has(name) && isSame(had.get(name), has.get(name));
  const kept = now.filter((entry) => has.has(nameOf(entry)) || !had.has(nameOf(entry)));
  return [
    ...kept.map((entry) => (has.has(nameOf(entry)) ? merged(entry, had.get(nameOf(entry)), has.get(nameOf(entry))) : entry)),
    // An item that somebody else has removed comes back only if it was changed here.
    ...wanted.filter((entry) => !there.has(nameOf(entry)) && !isLeft(nameOf(entry))),
  ];
}

/** An item that was moved here from `allow` to `deny`, or back, must not stay in both. */
function withoutMoved(now: Fields, seen: Fields, wanted: Fields): Fields {
  const sides = [now, seen, wanted].map(({ allow, deny }) => ({ allow: listOf(allow), deny: listOf(deny) }));
  const [is, was, wish] = sides;
  const left = (side: 'allow' | 'deny', other: 'allow' | 'deny') =>
    is[side].filter((entry) => was[other].includes(entry) || !wish[other].includes(entry));
  return { ...now, allow: left('allow', 'deny'), deny: left('deny', 'allow') };
}

/**
 * Merges an edit into a record that others have changed since. `seen` is what the editor began with, `wanted` the edited version,
 * `now` the current one. Single fields of records and single items of lists are merged.
 */
export function merged<T>(now: T, seen: unknown, wanted: unknown): T {
  if (isSame(wanted, seen)) return now;
  if (isSame(now, seen)) return wanted as T;
  if (Array.isArray(wanted)) return mergedLists(listOf(now), listOf(seen), wanted) as T;
  if (!isFields(wanted)) return wanted as T;
  const before = isFields(seen) ? seen : {};
  let there: Fields = isFields(now) ? now : {};
  if ('allow' in wanted && 'deny' in wanted) there = withoutMoved(there, before, wanted);
  const names = new Set([...Object.keys(there), ...Object.keys(wanted)]);
  const fields = [...names].map((name) => [name, merged(there[name], before[name], wanted[name])]);
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined)) as T;
}

/** The body of a request that saves an edited record: the changed fields, and their earlier values in `seen`. */
export function changesOf<T extends object>(seen: T, now: T): Partial<T> & { seen: Partial<T> } {
  const names = (Object.keys(now) as (keyof T)[]).filter((name) => !isSame(seen[name], now[name]));
  const only = (record: T) => Object.fromEntries(names.map((name) => [name, record[name]])) as Partial<T>;
  return { ...only(now), seen: only(seen) };
}

/** Where `before` differs from `after`. */
function changedPart(before: string, after: string): [from: number, to: number] {
  let from = 0;
  while (from < before.length && before[from] === after[from]) from++;
  let to = before.length;
  for (let end = after.length; to > from && end > from && before[to - 1] === after[end - 1]; end--) to--;
  return [from, to];
}

/**
 * `merged` for texts: keeps both changes if they are in different places. Otherwise the result is `wanted`, since both may have
 * written the same.
 */
export function mergedText(now: string, seen: string, wanted: string): string {
  if (wanted === seen) return now;
  const [from, to] = changedPart(seen, wanted);
  const [start, end] = changedPart(seen, now);
  if (start > to) return wanted.slice(0, wanted.length - (seen.length - to)) + now.slice(to);
  if (end < from) return now.slice(0, now.length - (seen.length - from)) + wanted.slice(from);
  return wanted;
}
