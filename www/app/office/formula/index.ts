export { Engines, makeEngine, type SheetEngine } from './engine';
export { isUnknown } from './errors';
export { fromFileFormula, toFileFormula } from './fileform';
export { formatOf } from './formats';
export { FUNCTIONS } from './functions';
export { afterMove } from './moved';
export { carried, followed, type Reference, withReferences } from './references';
export type { Scalar } from './values';
export { isWellFormed } from './wellformed';
