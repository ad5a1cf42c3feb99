import type { BotUpdate } from '../bots/updates';
import { clip } from './engine/said';

/** A bot that breaks so often within this time stays where it is. */
export const MOST_BREAKS = 5;
const WITHIN = 10 * 60_000;
const FIRST_PAUSE = 1000;
const LONGEST_PAUSE = 60_000;

/** How often the processes of a bot have broken lately. */
export class Breaks {
  private last: { time: number; at: number; over: boolean }[] = [];

  /** Notes that one has, at an update. Gives for how many ms the bot then rests; nothing when it has broken too often. */
  pause(at: number, passed: boolean): number | undefined {
    const now = Date.now();
    this.last = [...this.last.filter(({ time }) => time > now - WITHIN), { time: now, at, over: false }];
    // An update that is passed over from now on breaks it no more.
    if (passed) for (const one of this.last) one.over ||= one.at === at;
    if (this.last.filter(({ over }) => !over).length >= MOST_BREAKS) return undefined;
    return Math.min(FIRST_PAUSE * 2 ** (this.last.length - 1), LONGEST_PAUSE);
  }
}

/** What an update was about, in a few words for the owner of the bot. */
export function aboutOf({ message, callback_query: press }: BotUpdate): string {
  const { first_name = '' } = message?.from ?? press?.from ?? {};
  return `${first_name} ${clip(message?.text ?? message?.caption ?? press?.data ?? '', 100)}`.trim() || 'событие без текста';
}
