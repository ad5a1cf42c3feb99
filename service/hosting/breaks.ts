import type { BotUpdate } from '../bots/updates';
import { clip } from './engine/said';

/** A bot whose process breaks so often within `WITHIN` isn't started again. */
export const MOST_BREAKS = 5;
const WITHIN = 10 * 60_000;
const FIRST_PAUSE = 1000;
const LONGEST_PAUSE = 60_000;

/** Counts how often a bot's processes have broken lately. */
export class Breaks {
  private last: { time: number; at: number; over: boolean }[] = [];

  /**
   * Counts a broken process and the update that it was handling. Returns the pause before the next start in ms, or undefined when
   * there is none.
   */
  pause(at: number, passed: boolean): number | undefined {
    const now = Date.now();
    this.last = [...this.last.filter(({ time }) => time > now - WITHIN), { time: now, at, over: false }];
    // An update that is skipped from now on can't break the bot again.
    if (passed) for (const one of this.last) one.over ||= one.at === at;
    if (this.last.filter(({ over }) => !over).length >= MOST_BREAKS) return undefined;
    return Math.min(FIRST_PAUSE * 2 ** (this.last.length - 1), LONGEST_PAUSE);
  }
}

/** A few words about an update, for the bot's log. */
export function aboutOf({ message, callback_query: press }: BotUpdate): string {
  const { first_name = '' } = message?.from ?? press?.from ?? {};
  return `${first_name} ${clip(message?.text ?? message?.caption ?? press?.data ?? '', 100)}`.trim() || 'событие без текста';
}
