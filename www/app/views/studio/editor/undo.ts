import type { Edit } from './typing';

type Selected = Edit['select'];

/** A change of the text: what went at a place, and what came there. */
interface Step {
  at: number;
  gone: string;
  put: string;
  before: Selected;
  after: Selected;
}

const MOST = 1000;

/** What differs between two texts. Never half of a letter that takes two places. */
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

/** Letter by letter, a word with the blanks after it is one step, and so are letters that were taken away one by one. */
function joined(last: Step, { at, gone, put, after }: Step): Step | null {
  const typed = !gone && !last.gone && put.length <= 2 && put !== '\n' && at === last.at + last.put.length;
  if (typed && !(/\s$/.test(last.put) && /^\S/.test(put))) return { ...last, put: last.put + put, after };
  const erased = !put && !last.put && gone.length <= 2 && at + gone.length === last.at;
  return erased ? { ...last, at, gone: gone + last.gone, after } : null;
}

/**
 * What was done to a text, to be undone. The browser's own memory of it ends with the field, and whenever a text is set; and to
 * put many lines into a field in a way that it remembers takes it seconds.
 */
export class Undo {
  private steps: Step[] = [];
  /** So many of them stand. Those after them were undone. */
  private done = 0;

  constructor(private text: string) {}

  /** The text may have become another one, from one selection to another. */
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
