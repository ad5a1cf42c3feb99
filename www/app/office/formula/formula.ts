import type { Engine } from './engine';
import type { Parsed } from './parser';
import type { Scalar } from './values';

/** What has changed since a file was written of all that a formula hangs on: nothing, or several of these. */
export const AS_IN_FILE = 0;
/** Some cell has another content. */
export const CHANGED = 1;
/** The formula hangs on the time of day. */
export const TIMELY = 2;
/** It hangs on a formula that only other programs can compute. */
export const OPEN = 4;
export type Difference = number;

/** A formula in its cell. */
export interface Formula {
  /** Computes the sheet that the cell is in. */
  home: Engine;
  c: number;
  r: number;
  text: string;
  /** Read when the formula is first computed; null when that can't be done. */
  parsed?: Parsed | null;
  result: Scalar | undefined;
  /** Whether its evaluation has begun and not yet ended. */
  running: boolean;
  /** Whether the result is another program's. */
  isFromFile?: boolean;
  /** Why the result may no longer be that of its file. */
  differs?: Difference;
  /** Where its computation was left for want of time: the formulas it waits for, and those of them that were running. */
  paused?: { waiting: Formula[]; running: Formula[] };
}
