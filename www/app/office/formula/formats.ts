import { type CellPlace, type Cells, isOfDays, isOfTimes } from '../book';
import { Failure } from './errors';
import { type Node, parse } from './parser';
import { Range } from './range';

/**
 * The format of a typed formula's result, from the cells that it refers to. A date plus 30 is a date, but the difference of two dates is a
 * number, and times add up to more than 24 hours. "" for plain numbers, undefined when unknown.
 */
export function formatOf(formula: string, cells: Cells): string | undefined {
  const source = { cells, valueOf: () => '', knownRange: () => undefined, prepare: () => {}, differenceIn: () => 0 };
  const at = ({ c, r }: CellPlace) => cells.at(c, r)?.format;
  const of = (node: Node | undefined): string | undefined => {
    if (node?.kind === 'fail') throw new Failure(node.error);
    if (node?.kind === 'cell') return at(node);
    if (node?.kind === 'range') return at(node.range.from);
    if (node?.kind === 'unary') return node.sign === '%' ? undefined : of(node.of);
    if (node?.kind === 'if') return of(node.args[1]) ?? of(node.args[2]);
    if (node?.kind === 'call') return typeof node.looks === 'object' ? of(node.looks) : node.looks;
    if (node?.kind !== 'binary' || !/^[-+]$/.test(node.sign)) return undefined;
    const [left, right] = [of(node.left), of(node.right)];
    if (isOfTimes(left)) return isOfDays(right) ? right : left;
    return node.sign === '-' && isOfDays(left) && isOfDays(right) && !isOfTimes(right) ? undefined : (left ?? right);
  };
  try {
    const { tree } = parse(formula, { range: (a, b) => new Range(a, b, source), sheet: () => undefined });
    const format = of(tree) ?? '';
    return tree.kind !== 'cell' && isOfTimes(format) ? format.replace(/^hh?(?=:)/i, '[$&]') : format;
  } catch {
    return undefined;
  }
}
