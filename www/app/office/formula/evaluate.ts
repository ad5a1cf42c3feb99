import { compare } from './criteria';
import { Failure, fail } from './errors';
import { errorOf, first, textOf, type Value } from './lists';
import type { Node } from './parser';
import { Range } from './range';
import { join, type Scalar, toNumber, truthy } from './values';

/** The source of cell values. */
export interface Inputs {
  cell(c: number, r: number): Scalar;
  /** Whether a cell has neither a value nor a formula. */
  isEmpty(c: number, r: number): boolean;
}

/** The value of an operand. If a cell in it has an error, the formula fails with it. */
function operand(node: Node, inputs: Inputs): Value {
  const value = evaluate(node, inputs);
  // An error written in the formula itself is just a text.
  const error = node.kind === 'value' ? undefined : errorOf(value);
  if (error) throw new Failure(error);
  return value;
}

export function evaluate(node: Node, inputs: Inputs): Value {
  switch (node.kind) {
    case 'value':
      return node.value;
    case 'cell':
      return (node.of ?? inputs).cell(node.c, node.r);
    case 'range':
      node.range.source.prepare(node.range);
      return node.range;
    case 'binary':
      return binary(node.sign, node.left, node.right, inputs);
    case 'unary': {
      const value = numberOf(operand(node.of, inputs));
      return node.sign === '%' ? value / 100 : node.sign === '-' ? -value : value;
    }
    case 'if':
      return choose(node.args, inputs);
    case 'call':
      return node.run(node.args.map((arg) => (node.takesErrors ? evaluate : operand)(arg, inputs)));
    case 'fail':
      if (node.after) evaluate(node.after, inputs);
      throw new Failure(node.error);
  }
}

function choose([condition, yes, no]: Node[], inputs: Inputs): Value {
  if (!condition) return fail('syntax');
  const value = operand(condition, inputs);
  const met = !(value instanceof Range) && truthy(value);
  const chosen = met ? yes : no;
  return chosen ? evaluate(chosen, inputs) : met;
}

function binary(sign: string, leftNode: Node, rightNode: Node, inputs: Inputs): Value {
  const left = operand(leftNode, inputs);
  if (sign === '^') return numberOf(left) ** numberOf(operand(rightNode, inputs));
  const right = operand(rightNode, inputs);
  switch (sign) {
    case '+':
      return numberOf(left) + numberOf(right);
    case '-':
      return numberOf(left) - numberOf(right);
    case '*':
      return numberOf(left) * numberOf(right);
    case '/': {
      const divisor = numberOf(right);
      return divisor === 0 ? fail('divide') : numberOf(left) / divisor;
    }
    case '&':
      return join([textOf(left), textOf(right)]);
    default: {
      // An empty cell equals both 0 and the empty text.
      const zero = (node: Node, value: Value, other: Value) =>
        value === '' && typeof other !== 'string' && node.kind === 'cell' && (node.of ?? inputs).isEmpty(node.c, node.r) ? 0 : value;
      return compareValues(zero(leftNode, left, right), sign, zero(rightNode, right, left));
    }
  }
}

function compareValues(left: Value, sign: string, right: Value): boolean {
  if (typeof left === 'string' || typeof right === 'string') return compare(textOf(left).toLowerCase(), sign, textOf(right).toLowerCase());
  return compareNumbers(comparable(left), sign, comparable(right));
}

/** Ignores rounding errors: 0.1 + 0.2 equals 0.3. */
function compareNumbers(left: number, sign: string, right: number): boolean {
  const equal = Math.abs(left - right) < Math.abs(left) * 2 ** -48;
  return compare(left, sign, equal ? left : right);
}

/** Fails for ranges: other programs compute with each of their cells, and using only the first would give a wrong result unnoticed. */
function numberOf(value: Value): number {
  if (typeof value === 'number') return value;
  return value instanceof Range && value.size > 1 ? fail('value') : (toNumber(first(value)) ?? fail('value'));
}

/** A range of several cells can't be compared. */
const comparable = (value: Value): number => {
  if (value instanceof Range && value.size > 1) return Number.NaN;
  return toNumber(first(value)) ?? Number.NaN;
};
