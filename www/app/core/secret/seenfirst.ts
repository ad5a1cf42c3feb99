import { keepFirst } from '../device/vault';

const known = new Map<string, Promise<unknown>>();

/** The value that this device has first seen under a name, on this visit or an earlier one. */
export function seenFirst<T>(name: string, value: T): Promise<T> {
  let first = known.get(name);
  if (!first) known.set(name, (first = keepFirst(name, async () => value).catch(() => value)));
  return first as Promise<T>;
}
