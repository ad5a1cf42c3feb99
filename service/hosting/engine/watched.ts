/**
 * A fault in an async function that nobody awaits is lost without a word: the script's machine doesn't tell of such promises.
 * So before a file is compiled, `async f() { … }` becomes `f() { return watched(async () => { … }) }`, in the same lines, and
 * `async () => x` becomes `() => watched(async () => x)`. What can't be read for certain stays as it is.
 */

const TOKEN =
  /(?<space>\s+|\/\/[^\n]*|\/\*[\s\S]*?\*\/)|(?<text>"(?:\\[\s\S]|[^"\\\n])*"|'(?:\\[\s\S]|[^'\\\n])*')|(?<word>[#\w$\u0080-\uffff]+)|(?<sign>=>|[\s\S])/y;
const PATTERN = /\/(?:\\.|\[(?:\\.|[^\]\\\n])*\]|[^/\\[\n])+\/\w*/y;
const TEMPLATE = /(?:\\[\s\S]|\$(?!\{)|[^`\\$])*(`|\$\{)/y;
/** After these words a slash begins a pattern, and after others it divides. */
const BEFORE_PATTERN = /^(?:return|typeof|case|in|of|delete|void|throw|new|else|do|await|yield|instanceof)$/;
/** What goes on with a value from the line before. */
const GOES_ON = /^(?:[.([`+\-*/%&|^<>=?:]|=>|in|instanceof)$/;
const CLOSES: Record<string, string> = { ')': '(', ']': '[', '}': '{' };

/** An async function whose body hasn't begun yet. */
interface Head {
  at: number;
  /** Without a name or `function`, only an arrow leads to a body. */
  named: boolean;
  stage: 'begun' | 'named' | 'given' | 'arrow';
}

interface Open {
  sign: string;
  head?: Head;
}

/** What an arrow without braces gives, up to its end. */
interface Value {
  depth: number;
  /** Questions of `a ? b : c` that wait for their colon. */
  asks: number;
}

export const watched = (source: string): string => edited(source, editsFor(source));

/** A change of a source: so many signs at a place give way to a text without line breaks. */
export type Edit = [at: number, length: number, text: string];

export function edited(source: string, edits: Edit[]): string {
  let [result, done] = ['', 0];
  for (const [at, length, text] of edits) {
    result += source.slice(done, at) + text;
    done = at + length;
  }
  return result + source.slice(done);
}

/** What has the async functions of a source watched, in the order of the places. */
export function editsFor(source: string): Edit[] {
  const edits: Edit[] = [];
  const open: Open[] = [];
  const values: Value[] = [];
  let head: Head | undefined;
  let before = '';
  let [end, newLine] = [0, false];
  /** Ends the values that don't go on with this sign. */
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

/** Where the head of an async function stands after one more sign; nothing when it is none. */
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
