import { api } from '../api';
import { momentOf } from '../since';

/** A change to a chat. It is kept while requests for records are on their way, and made again on their answers. */
interface Change {
  id: number;
  apply: () => void;
  /** The moment of `since.ts` as of which the change is known. */
  at: number;
}
export type Journal = Change[];

const journals = new Set<Journal>();

/** `source` is the answer that brought the change, if there was one. */
export function makeChange(id: number, apply: () => void, source?: object): void {
  const at = momentOf(source);
  apply();
  for (const journal of journals) journal.push({ id, apply, at });
}

/**
 * Loads records, and passes on the changes `since` the request went out. `older` are the journals of requests that are still on their
 * way.
 */
export async function getRecords(path: string, merge: (answer: unknown, since: Journal, older: Journal[]) => void): Promise<void> {
  const since: Journal = [];
  const older = [...journals];
  journals.add(since);
  let answer: unknown;
  try {
    answer = await api.get(path);
  } finally {
    journals.delete(since);
  }
  const asked = momentOf(answer);
  merge(
    answer,
    since.filter(({ at }) => at > asked),
    older,
  );
}
