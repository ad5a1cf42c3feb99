import { Allowance } from '../base/allowance';
import { ownOf } from '../base/own';

/** So many calls that ring at once, and one each ten seconds then: whoever rings more often wants to be a nuisance. */
export const ringsOf = ownOf(() => new Allowance<number>(20, 1 / 10));
