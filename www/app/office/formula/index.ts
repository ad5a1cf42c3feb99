export { makeEngine, type SheetEngine } from './engine';
export { isUnknown } from './errors';
export { fromFileFormula, toFileFormula } from './fileform';
export { FUNCTIONS } from './functions';
export type { Scalar } from './values';
export { isWellFormed } from './wellformed';
