import type { Engine } from './engine';
import type { Parsed } from './parser';
import type { Scalar } from './values';

/** What has changed since the file was saved, among everything that a formula depends on. The values can be combined. */
export const AS_IN_FILE = 0;
/** A cell has changed. */
export const CHANGED = 1;
/** The formula depends on the time. */
export const TIMELY = 2;
/** The formula depends on another one that only other programs can compute. */
export const OPEN = 4;
export type Difference = number;

export interface Formula {
  /** The engine of its sheet. */
  home: Engine;
  c: number;
  r: number;
  text: string;
  /** Parsed when the formula is first computed; null when that fails. */
  parsed?: Parsed | null;
  result: Scalar | undefined;
  /** Whether it is being computed. */
  running: boolean;
  /** Whether the result comes from the file. */
  isFromFile?: boolean;
  /** Why the result in the file may be out of date. */
  differs?: Difference;
  /** An interrupted computation: the formulas that it waits for, and those that were running. */
  paused?: { waiting: Formula[]; running: Formula[] };
}
