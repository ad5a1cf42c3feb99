/**
 * Changes the source of scripts so that errors in async functions which nobody awaits get into the log: the engine doesn't report
 * them. `async f() { … }` becomes `f() { return watched(async () => { … }) }` within the same lines, and `async () => x` becomes
 * `() => watched(async () => x)`. Code that isn't understood stays as it is.
 */

const TOKEN =
  /(?<space>\s+|\/\/[^\n]*|\/\*[\s\S]*?\*\/)|(?<text>"(?:\\[\s\S]|[^"\\\n])*"|'(?:\\[\s\S]|[^'\\\n])*')|(?<word>[#\w$\u0080-\uffff]+)|(?<sign>=>|[\s\S])/y;
const PATTERN = /\/(?:\\.|\[(?:\\.|[^\]\\\n])*\]|[^/\\[\n])+\/\w*/y;
const TEMPLATE = /(?:\\[\s\S]|\$(?!\{)|[^`\\$])*(`|\$\{)/y;
/** After these words, a slash begins a regular expression. After others, it divides. */
const BEFORE_PATTERN = /^(?:return|typeof|case|in|of|delete|void|throw|new|else|do|await|yield|instanceof)$/;
/** Tokens at the beginning of a line that continue the expression of the line before. */
const GOES_ON = /^(?:[.([`+\-*/%&|^<>=?:]|=>|in|instanceof)$/;
const CLOSES: Record<string, string> = { ')': '(', ']': '[', '}': '{' };

/** The beginning of an async function, up to its body. */
interface Head {
  at: number;
  /** Without a name or `function`, there must be an arrow before the body. */
  named: boolean;
  stage: 'begun' | 'named' | 'given' | 'arrow';
}

interface Open {
  sign: string;
  head?: Head;
}

/** The expression that an arrow function without braces returns. */
interface Value {
  depth: number;
  /** Open `?` of conditional expressions. */
  asks: number;
}

export const watched = (source: string): string => edited(source, editsFor(source));

/** A change of the source: `length` characters at `at` are replaced by a text without line breaks. */
export type Edit = [at: number, length: number, text: string];

export function edited(source: string, edits: Edit[]): string {
  let [result, done] = ['', 0];
  for (const [at, length, text] of edits) {
    result += source.slice(done, at) + text;
    done = at + length;
  }
  return result + source.slice(done);
}

/** The changes that let all async functions be watched, in order. */
export function editsFor(source: string): Edit[] {
  const edits: Edit[] = [];
  const open: Open[] = [];
  const values: Value[] = [];
  let head: Head | undefined;
  let before = '';
  let [end, newLine] = [0, false];
  /** Ends the expressions that this token can't continue. */
  const endValues = (token: string, at: number): void => {
    for (let value = values.at(-1); value?.depth === open.length; value = values.at(-1)) {
      const breaks = newLine && !GOES_ON.test(token) && /[\w$)\]}"'`\u0080-\uffff]$/.test(before) && !BEFORE_PATTERN.test(before);
      if (token === '?' && before !== '?' && !/^\?(?:\?|\.\D)/.test(source.slice(at, at + 3))) value.asks++;
      if (!breaks && !/^[,;)\]}]?$/.test(token) && (token !== ':' || value.asks--)) return;
      values.pop();
      edits.push([end, 0, ')']);
    }
  };
  const skip = (pattern: RegExp, at: number): RegExpExecArray | null => {
    pattern.lastIndex = at;
    return pattern.exec(source);
  };
  for (let at = 0; at < source.length; ) {
    const found = skip(TOKEN, at);
    if (!found) return [];
    let [token] = found;
    const { space, word, sign } = found.groups ?? {};
    const start = at;
    at += token.length;
    if (space) {
      newLine ||= space.includes('\n');
      if (head?.stage === 'begun' && newLine) head = undefined;
      continue;
    }
    endValues(token, start);
    const depth = open.length;
    const inTemplate = sign === '`' || (sign === '}' && open.at(-1)?.sign === '${');
    if (inTemplate) {
      if (sign === '}') open.pop();
      const text = skip(TEMPLATE, at);
      if (!text) return [];
      at += text[0].length;
      if (text[1] === '${') open.push({ sign: '${' });
      token = text[1] === '${' ? '(' : '"';
    } else if (sign === '/' && (/^[^\w$)\]}"'`]?$/.test(before.slice(-1)) || BEFORE_PATTERN.test(before))) {
      const pattern = skip(PATTERN, start);
      if (!pattern) return [];
      at = start + pattern[0].length;
      token = '"';
    }

    const next = follow(head, token, word);
    if (next === 'value' && head) {
      edits.push([head.at, 5, '     '], [start, 0, 'watched(async()=>']);
      values.push({ depth, asks: 0 });
    }
    if (token === '(' && !inTemplate) open.push({ sign: '(', head: next === 'params' ? head : undefined });
    else if (token === '[') open.push({ sign: '[' });
    else if (token === '{') {
      const body = next === 'body' ? head : undefined;
      if (body) edits.push([body.at, 5, '     '], [at, 0, 'return watched(async()=>{']);
      open.push({ sign: '{', head: body });
    }
    if (typeof next === 'string') head = undefined;
    else head = next;
    if (Object.hasOwn(CLOSES, token)) {
      const last = open.pop();
      if (last?.sign !== CLOSES[token]) return [];
      if (token === ')' && last.head) head = { ...last.head, stage: 'given' };
      if (token === '}' && last.head) edits.push([start, 0, '})']);
    }
    if (word === 'async' && before !== '.') head = { at: start, named: false, stage: 'begun' };
    before = token;
    [end, newLine] = [at, false];
  }
  if (open.length) return [];
  endValues('', end);
  return edits.sort(([one], [other]) => one - other);
}

/** The next state of an async function's beginning. Undefined if it isn't one. */
function follow(head: Head | undefined, token: string, word?: string): Head | 'params' | 'body' | 'value' | undefined {
  if (!head) return undefined;
  const { stage, named } = head;
  if (stage === 'begun' && word) return { ...head, named: true, stage: word === 'function' ? 'begun' : 'named' };
  if ((stage === 'begun' || stage === 'named') && token === '(') return 'params';
  if (stage === 'given' && named && token === '{') return 'body';
  if ((stage === 'given' || stage === 'named') && token === '=>') return { ...head, stage: 'arrow' };
  if (stage !== 'arrow') return undefined;
  return token === '{' ? 'body' : 'value';
}
