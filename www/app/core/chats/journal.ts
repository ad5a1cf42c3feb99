import { api } from '../api';
import { momentOf } from '../since';

/** A change to a chat. While records are on their way that may not know it, it is kept to be made again on them. */
interface Change {
  id: number;
  apply: () => void;
  /** As of when it is known. */
  at: number;
}
export type Journal = Change[];

const journals = new Set<Journal>();

/** `source` is the answer that brought the change, if one did. */
export function makeChange(id: number, apply: () => void, source?: object): void {
  const at = momentOf(source);
  apply();
  for (const journal of journals) journal.push({ id, apply, at });
}

/** Gets records, and what changed since they were asked for. `older` are the journals of records that were asked for before. */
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
