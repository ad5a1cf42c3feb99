import { Allowance } from '../base/allowance';
import { ownOf } from '../base/own';

/** Nobody can ring others without end: 20 calls at once, then one every ten seconds. */
export const ringsOf = ownOf(() => new Allowance<number>(20, 1 / 10));
