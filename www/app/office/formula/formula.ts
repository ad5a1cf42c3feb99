import type { Node } from './parser';
import type { Scalar } from './values';

/** A formula in its cell. */
export interface Formula {
  c: number;
  r: number;
  text: string;
  /** Read when the formula is first computed. */
  tree: Node | null;
  result: Scalar | undefined;
  /** Whether its evaluation has begun and not yet ended. */
  running: boolean;
  /** Whether the result is another program's. */
  isFromFile?: boolean;
  /** Where its computation was left for want of time: the formulas it waits for, and those of them that were running. */
  paused?: { waiting: Formula[]; running: Formula[] };
}
