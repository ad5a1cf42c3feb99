import type { CellPlace } from '../book';
import type { Engine } from './engine';
import { ERRORS } from './errors';
import { FUNCTIONS, functionName, SAME } from './functions';
import { readTokens, type Token } from './lexer';
import type { Value } from './lists';
import type { Range } from './range';
import type { Scalar } from './values';

/** A parsed formula, evaluated from left to right. */
export type Node =
  | { kind: 'value'; value: Scalar }
  | { kind: 'cell'; c: number; r: number; of: Engine | null }
  | { kind: 'range'; range: Range }
  | { kind: 'binary'; sign: string; left: Node; right: Node }
  | { kind: 'unary'; sign: '+' | '-' | '%'; of: Node }
  | { kind: 'if'; args: Node[] }
  | { kind: 'call'; run: (args: Value[]) => Scalar; args: Node[]; looks?: Node | string; takesErrors?: true }
  /** Fails when it is evaluated, after `after`. So a fault in a branch that IF doesn't take does no harm. */
  | { kind: 'fail'; error: string; after?: Node };

export interface Parsed {
  tree: Node;
  /** The single cells that the formula refers to, those of other sheets with their engines. */
  cells: (CellPlace & { of: Engine | null })[];
  ranges: Range[];
  /** The result changes with time. */
  timely: boolean;
  /** Whether the formula also refers to something that can't be read here. */
  isPart?: boolean;
  /** Whether the formula computes with whole ranges, which other programs do for each cell. */
  perCell?: boolean;
}

/** The precedence of operators. Signs and "%" bind more tightly. */
const LEVELS: Record<string, number> = {
  '=': 1,
  '<>': 1,
  '<': 1,
  '>': 1,
  '<=': 1,
  '>=': 1,
  '&': 2,
  '+': 3,
  '-': 3,
  '*': 4,
  '/': 4,
  '^': 5,
};

/** People never nest so deeply, and the stack is large enough for it. */
const MAX_DEPTH = 200;

/** Finds what a formula refers to. */
export interface Scope {
  /** The range between two corners. */
  range(a: CellPlace, b: CellPlace, of: Engine | null): Range;
  /** The engine of a sheet, if there is one of this name. */
  sheet(name: string): Engine | undefined;
}

export const parse = (formula: string, scope: Scope): Parsed =>
  new Parser(readTokens(formula.startsWith('=') ? formula.slice(1) : formula), scope).parse();

/** Something is missing or left over. */
const broken = (after?: Node): Node => ({ kind: 'fail', error: ERRORS.syntax, after });

class Parser {
  private at = 0;
  private depth = 0;
  private result: Omit<Parsed, 'tree'> = { cells: [], ranges: [], timely: false };

  constructor(
    private tokens: Token[],
    private scope: Scope,
  ) {}

  parse(): Parsed {
    const tree = this.expression(1);
    const left = this.tokens.slice(this.at);
    // Other programs may understand the rest, so its references count for the result from the file.
    for (const token of left) if (token.kind === 'reference') this.reference(token);
    return { tree: left.length ? broken(tree) : tree, ...this.result };
  }

  private expression(level: number): Node {
    let left = this.signed();
    for (let sign = this.sign(); LEVELS[sign] >= level; sign = this.sign()) {
      this.at++;
      left = { kind: 'binary', sign, left, right: this.expression(LEVELS[sign] + 1) };
      this.result.perCell ||= left.left.kind === 'range' || left.right.kind === 'range';
    }
    return left;
  }

  /** A sign binds more tightly than "^": -2^2 is 4. */
  private signed(): Node {
    const signs: ('+' | '-')[] = [];
    for (let sign = this.sign(); sign === '-' || sign === '+'; sign = this.sign()) {
      signs.push(sign);
      this.at++;
    }
    let node = this.primary();
    this.result.perCell ||= node.kind === 'range' && (signs.length > 0 || this.sign() === '%');
    if (this.take('%')) node = { kind: 'unary', sign: '%', of: node };
    while (signs.length) node = { kind: 'unary', sign: signs.pop()!, of: node };
    return node;
  }

  private primary(): Node {
    const token = this.tokens[this.at];
    if (!token || (token.kind === 'operator' && token.sign !== '(')) return broken();
    this.at++;
    if (token.kind === 'value') return token;
    if (token.kind === 'gone') return { kind: 'fail', error: ERRORS.gone };
    if (token.kind === 'reference') return this.reference(token);
    if (this.depth >= MAX_DEPTH) return broken();
    this.depth++;
    const node = token.kind === 'name' ? this.call(functionName(token.name)) : this.brackets();
    this.depth--;
    return node;
  }

  private reference({ sheet, from, to }: Extract<Token, { kind: 'reference' }>): Node {
    const of = sheet === undefined ? null : this.scope.sheet(sheet);
    if (of === undefined) return { kind: 'fail', error: ERRORS.name };
    if (!to) {
      this.result.cells.push({ ...from, of });
      return { kind: 'cell', ...from, of };
    }
    const range = this.scope.range(from, to, of);
    this.result.ranges.push(range);
    return { kind: 'range', range };
  }

  private brackets(): Node {
    const inner = this.expression(1);
    return this.take(')') ? inner : broken(inner);
  }

  private call(name: string): Node {
    this.at++; // a name is one only before a bracket
    const args: Node[] = [];
    if (!this.take(')')) {
      do args.push(this.argument());
      while (this.take(',') || this.take(';'));
      if (!this.take(')')) return broken();
    }
    if (name === 'IF') {
      this.result.perCell ||= args[0]?.kind === 'range';
      return { kind: 'if', args };
    }
    const { run, timely, looks, takesErrors, pairs } = FUNCTIONS.get(name) ?? {};
    if (!run) return { kind: 'fail', error: ERRORS.name };
    this.result.timely ||= !!timely;
    if (pairs && args[2]) args[2] = this.beside(args[0], args[2]);
    return { kind: 'call', run, args, looks: looks === SAME ? ((pairs && args[2]) ?? args[0]) : looks, takesErrors };
  }

  /** In SUMIF, a single cell stands for a range of the size of `list` that begins there. */
  private beside(list: Node, cells: Node): Node {
    if (list.kind !== 'range' || cells.kind !== 'cell') return cells;
    const { from, to } = list.range;
    const range = this.scope.range(cells, { c: cells.c + to.c - from.c, r: cells.r + to.r - from.r }, cells.of);
    this.result.ranges.push(range);
    return { kind: 'range', range };
  }

  /** An argument may be empty as long as its value isn't needed. */
  private argument(): Node {
    const sign = this.sign();
    return sign === ',' || sign === ';' || sign === ')' ? broken() : this.expression(1);
  }

  /** The operator at the current place, or "". */
  private sign(): string {
    const token = this.tokens[this.at];
    return token?.kind === 'operator' ? token.sign : '';
  }

  private take(sign: string): boolean {
    if (this.sign() !== sign) return false;
    this.at++;
    return true;
  }
}
