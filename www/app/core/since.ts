/*
 * A late answer may lack what has changed since its request: by a frame, by the answer to a later request, or by the user. So
 * each request notes when it was sent, and from its answer only those fields count that haven't changed since.
 */

/** A counter that puts requests and changes in order. */
let moment = 0;

const away = new Set<number>();
const askedAt = new WeakMap<object, number>();

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;

/** Notes that a request is sent. The returned function marks the answer, and the records in it, with that moment. */
export function setOut(): (answer?: unknown) => void {
  const at = ++moment;
  away.add(at);
  return (answer) => {
    if (isObject(answer)) for (const one of [answer, ...Object.values(answer)]) if (isObject(one)) askedAt.set(one, at);
    // The caller takes over the answer before this timeout.
    setTimeout(() => {
      away.delete(at);
      if (!away.size) changedAt.clear();
    });
  };
}

/** The moment as of which something is known: for an answer that of its request, else the present one. */
export const momentOf = (record?: unknown): number => (isObject(record) && askedAt.get(record)) || ++moment;

/** Marks a record that was made from an answer with the answer's moment. */
export function asOld<T extends object>(answer: unknown, record: T): T {
  const at = isObject(answer) && askedAt.get(answer);
  if (at) askedAt.set(record, at);
  return record;
}

/** When the fields of things were last changed, by the name of the thing. Kept only while requests are on their way. */
const changedAt = new Map<string, Map<string, number>>();

/** Notes that these fields of a thing have changed. `source` is the answer that brought them, if there was one. */
export function noteChanged(thing: string, names: readonly string[], source?: object): void {
  if (!away.size) return;
  const at = momentOf(source);
  const fields = changedAt.get(thing) ?? new Map<string, number>();
  changedAt.set(thing, fields);
  for (const name of names) fields.set(name, Math.max(at, fields.get(name) ?? 0));
}

/** The names of the fields in which two records differ. */
export function differing(before: object, after: object): string[] {
  const [old, now] = [before, after] as Record<string, unknown>[];
  return Object.keys({ ...old, ...now }).filter((name) => old[name] !== now[name]);
}

/** Whether a field hasn't changed since the record was asked for. */
export const isNews = (thing: string, record: object, name: string): boolean =>
  (changedAt.get(thing)?.get(name) ?? 0) <= (askedAt.get(record) ?? Number.POSITIVE_INFINITY);

/** The fields of an answer that haven't changed since it was asked for. Records that come from no answer are returned whole. */
export function newsOf<T extends object>(thing: string, record: T): T {
  if (!askedAt.has(record) || !changedAt.has(thing)) return record;
  return asOld(record, Object.fromEntries(Object.entries(record).filter(([name]) => isNews(thing, record, name))) as T);
}
