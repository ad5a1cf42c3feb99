import { type CellPlace, type Cells, isOfDays, isOfTimes } from '../book';
import { Failure } from './errors';
import { type Node, parse } from './parser';
import { Range } from './range';

/**
 * The format that the result of a typed formula takes from what it names: a day and 30 more are a day, but between two days lies a
 * number. Times add up to more than a day has hours. The empty text is that of a plain number; undefined where nobody here can tell.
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
