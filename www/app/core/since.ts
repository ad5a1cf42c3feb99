/*
 * An answer that comes late lacks what has changed since it was asked for: by a frame, by the answer to a later request, or by
 * the user. So the requests note when they set out, and each record that an answer brings gives only what is news.
 */

/** Counts what happens, so that one can tell what came first. */
let moment = 0;

/** Requests on their way. */
const away = new Set<number>();
const askedAt = new WeakMap<object, number>();

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;

/** A request sets out. The returned function notes it of the answer, and of the records in it. */
export function setOut(): (answer?: unknown) => void {
  const at = ++moment;
  away.add(at);
  return (answer) => {
    if (isObject(answer)) for (const one of [answer, ...Object.values(answer)]) if (isObject(one)) askedAt.set(one, at);
    // Whoever has asked takes it over in a moment.
    setTimeout(() => {
      away.delete(at);
      if (!away.size) said.clear();
    });
  };
}

/** As of when something is known: an answer since it was asked for, everything else by now. */
export const momentOf = (record?: unknown): number => (isObject(record) && askedAt.get(record)) || ++moment;

/** Makes something that an answer means as old as the answer. */
export function asOld<T extends object>(answer: unknown, record: T): T {
  const at = isObject(answer) && askedAt.get(answer);
  if (at) askedAt.set(record, at);
  return record;
}

/** As of when the fields of a thing are known, where something was said of them while requests were on their way. */
const said = new Map<string, Map<string, number>>();

/** Notes that these fields of a thing are known by now. `source` is the answer that brought them, if one did. */
export function noteSaid(thing: string, names: readonly string[], source?: object): void {
  if (!away.size) return;
  const at = momentOf(source);
  const fields = said.get(thing) ?? new Map<string, number>();
  said.set(thing, fields);
  for (const name of names) fields.set(name, Math.max(at, fields.get(name) ?? 0));
}

/** The names of the fields in which two records differ. */
export function differing(before: object, after: object): string[] {
  const [old, now] = [before, after] as Record<string, unknown>[];
  return Object.keys({ ...old, ...now }).filter((name) => old[name] !== now[name]);
}

/** Whether a record may say how a field of a thing stands: nothing was said of that since the record was asked for. */
export const isNews = (thing: string, record: object, name: string): boolean =>
  (said.get(thing)?.get(name) ?? 0) <= (askedAt.get(record) ?? Number.POSITIVE_INFINITY);

/** The fields of a record that are news. What is no answer is news as a whole. */
export function newsOf<T extends object>(thing: string, record: T): T {
  if (!askedAt.has(record) || !said.has(thing)) return record;
  return asOld(record, Object.fromEntries(Object.entries(record).filter(([name]) => isNews(thing, record, name))) as T);
}
