export { makeEngine, type SheetEngine } from './engine';
export type { Scalar } from './values';
