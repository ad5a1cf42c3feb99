import type { Edit } from './typing';

type Selected = Edit['select'];

/** A change of the text: at one position, a text was removed and another one inserted. */
interface Step {
  at: number;
  gone: string;
  put: string;
  before: Selected;
  after: Selected;
}

const MOST = 1000;

/** The difference between two texts, without splitting a surrogate pair. */
function difference(old: string, now: string): Pick<Step, 'at' | 'gone' | 'put'> {
  const shorter = Math.min(old.length, now.length);
  let at = 0;
  while (at < shorter && old.charCodeAt(at) === now.charCodeAt(at)) at++;
  if (/[\uD800-\uDBFF]$/.test(old.slice(Math.max(0, at - 1), at))) at--;
  let tail = 0;
  while (tail < shorter - at && old.charCodeAt(old.length - 1 - tail) === now.charCodeAt(now.length - 1 - tail)) tail++;
  if (tail && /^[\uDC00-\uDFFF]/.test(old.slice(old.length - tail, old.length - tail + 1))) tail--;
  return { at, gone: old.slice(at, old.length - tail), put: now.slice(at, now.length - tail) };
}

/** Joins typed letters into one step for each word, and letters deleted one by one into a single step. */
function joined(last: Step, { at, gone, put, after }: Step): Step | null {
  const typed = !gone && !last.gone && put.length <= 2 && put !== '\n' && at === last.at + last.put.length;
  if (typed && !(/\s$/.test(last.put) && /^\S/.test(put))) return { ...last, put: last.put + put, after };
  const erased = !put && !last.put && gone.length <= 2 && at + gone.length === last.at;
  return erased ? { ...last, at, gone: gone + last.gone, after } : null;
}

/**
 * Undo and redo for a file. The browser's own history is lost when the text is set by code or the field removed, and
 * inserting many lines in a way that it records takes seconds.
 */
export class Undo {
  private steps: Step[] = [];
  /** The number of steps in effect. Those after them have been undone. */
  private done = 0;

  constructor(private text: string) {}

  /** Call this after a possible change, with the selections before and after it. */
  note(text: string, before: Selected, after: Selected): void {
    if (text === this.text) return;
    const step = { ...difference(this.text, text), before, after };
    this.text = text;
    const last = this.done === this.steps.length && this.steps.at(-1);
    const one = last && joined(last, step);
    this.steps = one ? this.steps.with(-1, one) : [...this.steps.slice(0, this.done), step].slice(-MOST);
    this.done = this.steps.length;
  }

  back(): Edit | undefined {
    const step = this.steps[this.done - 1];
    if (!step) return undefined;
    this.done--;
    return this.turn(step.at, step.put, step.gone, step.before);
  }

  again(): Edit | undefined {
    const step = this.steps[this.done];
    if (!step) return undefined;
    this.done++;
    return this.turn(step.at, step.gone, step.put, step.after);
  }

  private turn(from: number, gone: string, text: string, select: Selected): Edit {
    const to = from + gone.length;
    this.text = this.text.slice(0, from) + text + this.text.slice(to);
    return { from, to, text, select };
  }
}
