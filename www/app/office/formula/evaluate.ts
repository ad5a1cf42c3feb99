import { compare } from './criteria';
import { Failure, fail } from './errors';
import { errorOf, first, textOf, type Value } from './lists';
import type { Node } from './parser';
import { Range } from './range';
import { join, type Scalar, toNumber, truthy } from './values';

/** Where a formula gets the values of cells from. */
export interface Inputs {
  cell(c: number, r: number): Scalar;
  /** Whether there is nothing in a cell, not even a formula that gives nothing. */
  isEmpty(c: number, r: number): boolean;
}

/** A value that the rest of a formula reckons with. Where a cell has failed, the formula fails in the same way. */
function operand(node: Node, inputs: Inputs): Value {
  const value = evaluate(node, inputs);
  // What a formula spells itself is a text, whatever it looks like.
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
      // An empty cell equals 0 as well as the empty text.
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

/** Numbers that differ only by what arithmetic has added in their last digits are equal: 0.1 + 0.2 is 0.3. */
function compareNumbers(left: number, sign: string, right: number): boolean {
  const equal = Math.abs(left - right) < Math.abs(left) * 2 ** -48;
  return compare(left, sign, equal ? left : right);
}

/** Other programs reckon with each cell of a range: with the first one alone, the result would be wrong, and nobody would see it. */
function numberOf(value: Value): number {
  if (typeof value === 'number') return value;
  return value instanceof Range && value.size > 1 ? fail('value') : (toNumber(first(value)) ?? fail('value'));
}

/** A range of several cells compares with nothing. */
const comparable = (value: Value): number => {
  if (value instanceof Range && value.size > 1) return Number.NaN;
  return toNumber(first(value)) ?? Number.NaN;
};
