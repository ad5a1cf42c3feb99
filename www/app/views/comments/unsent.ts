import { bus } from '#core/bus';
import { ls } from '#core/ls';

/** What somebody has written under a post and the service may not have yet. */
interface Unsent {
  text: string;
  /** The request's key of this very text, if it was sent before and no answer came. */
  key?: string;
  /** Comments on their way, by the keys of their requests. */
  away: Record<string, string>;
}

export const KEPT = 'draft_comment_';

/** What the device's storage refuses is here as long as the page. */
const here = new Map<string, Unsent>();

/** By the path of the thread. */
export const unsentIn = (path: string): Unsent => here.get(path) ?? { text: '', away: {}, ...ls.get<Partial<Unsent>>(KEPT + path) };

export function keepUnsent(path: string, change: Partial<Unsent>): void {
  const now = { ...unsentIn(path), ...change };
  here.delete(path);
  if (!now.text && !Object.keys(now.away).length) ls.del(KEPT + path);
  else if (!ls.keep(KEPT + path, now)) here.set(path, now);
}

/** Takes a comment off the way. One that the service hasn't taken comes back, before what was written since. */
export function arrive(path: string, key: string, refused = false): void {
  const { text, away } = unsentIn(path);
  const { [key]: words, ...rest } = away;
  // Another tab may have sent it as well, and was first to hear.
  if (!words) return;
  const back = refused && { text: [words, text].filter(Boolean).join('\n'), key: text ? undefined : key };
  keepUnsent(path, { ...back, away: rest });
  if (back) bus.emit('comment:back', path);
}
