import { bus } from '#core/bus';
import { ls } from '#core/ls';

/** The unsent comments of a thread. */
interface Unsent {
  text: string;
  /** The key of an earlier attempt to send this text, whose answer was lost. */
  key?: string;
  /** Comments that are being sent, by the keys of their requests. */
  away: Record<string, string>;
}

export const KEPT = 'draft_comment_';

/** Comments that didn't fit into the device's storage. */
const unstored = new Map<string, Unsent>();

/** The unsent comments of a thread, by its path. */
export const unsentIn = (path: string): Unsent => unstored.get(path) ?? { text: '', away: {}, ...ls.get<Partial<Unsent>>(KEPT + path) };

export function keepUnsent(path: string, change: Partial<Unsent>): void {
  const now = { ...unsentIn(path), ...change };
  unstored.delete(path);
  if (!now.text && !Object.keys(now.away).length) ls.del(KEPT + path);
  else if (!ls.keep(KEPT + path, now)) unstored.set(path, now);
}

/** Removes a comment that was sent. A refused one goes back into the text field, above what was typed since. */
export function arrive(path: string, key: string, refused = false): void {
  const { text, away } = unsentIn(path);
  const { [key]: words, ...rest } = away;
  // Another tab has sent it, too, and got its answer first.
  if (!words) return;
  const back = refused && { text: [words, text].filter(Boolean).join('\n'), key: text ? undefined : key };
  keepUnsent(path, { ...back, away: rest });
  if (back) bus.emit('comment:back', path);
}
