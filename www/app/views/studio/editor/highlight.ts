import { MARKUP, SCRIPT } from './kinds';

/**
 * Syntax highlighting. A text is split into tokens, which give the same text when joined. Each highlighter reads the
 * text only once, however malformed it is: a search without result isn't repeated. If only some lines are wanted, the
 * text above them is skipped quickly, since a comment may begin there.
 */

/** Comment, string, number, keyword, and name of a function or property. */
export type Mark = 'c' | 's' | 'n' | 'k' | 'f';
export type Stretch = [text: string, mark?: Mark];

/** Longer texts aren't highlighted. */
const LONGEST = 300_000;

const KW = new Set(
  `await async break case catch class const continue default delete do else export extends finally for from function if import in
  instanceof let new of return static super switch this throw try typeof var void while yield true false null undefined require
  module exports`.split(/\s+/),
);

/** Collects the tokens of the wanted lines. Text between two marked tokens is plain. */
class Marked {
  readonly stretches: Stretch[] = [];
  private done: number;

  constructor(
    private readonly text: string,
    from: number,
    private readonly to: number,
  ) {
    this.done = from;
  }

  mark(from: number, to: number, mark: Mark): void {
    const [start, end] = [Math.max(from, this.done), Math.min(to, this.to)];
    if (start >= end) return;
    this.plain(start);
    this.stretches.push([this.text.slice(start, end), mark]);
    this.done = end;
  }

  all(): Stretch[] {
    this.plain(this.to);
    return this.stretches;
  }

  private plain(to: number): void {
    if (to > this.done) this.stretches.push([this.text.slice(this.done, to)]);
  }
}

/** The end of a match that begins exactly at `from`; -1 without one. */
function endOf(pattern: RegExp, text: string, from: number): number {
  pattern.lastIndex = from;
  return pattern.test(text) ? pattern.lastIndex : -1;
}

/** Returns a function that finds the next occurrence. After one search without result, it doesn't search again. */
function finder(text: string, wanted: string): (from: number) => number {
  let known = 0;
  return (from) => {
    if (known >= 0 && known < from) known = text.indexOf(wanted, from);
    else if (known === 0) known = text.indexOf(wanted);
    return known;
  };
}

const COMMENT = /\/\/[^\n]*|\/\*(?:[^*]|\*(?!\/))*(?:\*\/)?/.source;
const STRING = /`(?:\\[\s\S]|[^`\\])*`?|"(?:\\[^\n]|[^"\\\n])*"?|'(?:\\[^\n]|[^'\\\n])*'?/.source;
const WORD = /(\b\d[\d_]*(?:\.\d+)?(?:e[+-]?\d+)?\b)|[A-Za-z_$][\w$]*/.source;
const JS = new RegExp(`(${COMMENT})|(${STRING})|${WORD}`, 'g');
/** A comment, a string, or the text between them. */
const PART = new RegExp(`${COMMENT}|${STRING}|/|${/[^/"'`]+/.source}`, 'y');
const CALL = /\s*\(/y;

/** Where to begin for a line: at the line itself, or at the comment or string that reaches into it. */
function beginOf(text: string, line: number): number {
  let at = 0;
  for (let end = 0; end <= line && end < text.length; end = endOf(PART, text, end)) at = end;
  return /["'`/]/.test(text[at]) ? at : line;
}

/** JavaScript and JSON. */
function hlJs(text: string, from: number, to: number): Stretch[] {
  const marked = new Marked(text, from, to);
  JS.lastIndex = from && beginOf(text, from);
  for (const { 0: token, 1: comment, 2: string, 3: number, index } of text.matchAll(JS)) {
    if (index >= to) break;
    const end = index + token.length;
    if (comment) marked.mark(index, end, 'c');
    else if (string) marked.mark(index, end, 's');
    else if (number) marked.mark(index, end, 'n');
    else if (KW.has(token)) marked.mark(index, end, 'k');
    else if (endOf(CALL, text, end) >= 0) marked.mark(index, end, 'f');
  }
  return marked.all();
}

const TAG = /<\/?[\w-]+/y;
const INSIDE = /[^<>&]*/y;
const ATTRIBUTE = /([\w:-]+)(?:=("[^"]*"|'[^'\n]*'))?/g;

/** HTML, SVG and XML. */
function hlHtml(text: string, from: number, to: number): Stretch[] {
  const marked = new Marked(text, from, to);
  const closer = finder(text, '-->');
  for (let at = text.indexOf('<'); at >= 0 && at < to; at = text.indexOf('<', at)) {
    const close = text.startsWith('<!--', at) ? closer(at + 4) : -1;
    if (close >= 0) {
      marked.mark(at, close + 3, 'c');
      at = close + 3;
      continue;
    }
    const named = endOf(TAG, text, at);
    const end = named < 0 ? -1 : endOf(INSIDE, text, named);
    if (end < 0 || text[end] !== '>') {
      at = Math.max(at + 1, end);
      continue;
    }
    marked.mark(at + (text[at + 1] === '/' ? 2 : 1), named, 'k');
    for (const { 0: whole, 1: name, 2: value, index } of end > from ? text.slice(named, end).matchAll(ATTRIBUTE) : []) {
      if (!value) continue;
      const start = named + index;
      marked.mark(start, start + name.length, 'f');
      marked.mark(start + name.length + 1, start + whole.length, 's');
    }
    at = end + 1;
  }
  return marked.all();
}

const LINE = /[^{}\n]*/y;
const STEP = /[\w-]+|[^\w/\n{}-]+|\/\*|[/\n{}]/y;
const COLON = /\s*:/y;

function hlCss(text: string, from: number, to: number): Stretch[] {
  const marked = new Marked(text, from, to);
  const opener = finder(text, '/*');
  const closer = finder(text, '*/');
  /** Up to this position, the line contains no brace. */
  let plain = 0;
  let at = 0;
  while (at < to) {
    if (at < from && (!at || text[at - 1] === '\n')) {
      // Above the wanted lines, only those with the beginning of a comment matter.
      const open = opener(at);
      const next = open < 0 || open >= from ? from : text.lastIndexOf('\n', open) + 1;
      if (next > at) {
        at = next;
        continue;
      }
    }
    const close = text.startsWith('/*', at) ? closer(at + 2) : -1;
    if (close >= 0) {
      marked.mark(at, close + 2, 'c');
      at = close + 2;
      continue;
    }
    if (at >= plain) {
      const end = endOf(LINE, text, at);
      if (end > at && text[end] === '{') {
        marked.mark(at, end, 'k');
        at = end + 1;
        continue;
      }
      plain = end + 1;
    }
    const end = Math.min(endOf(STEP, text, at), Math.max(plain, at + 1));
    if (/[\w-]/.test(text[at]) && endOf(COLON, text, end) >= 0) marked.mark(at, end, 'f');
    at = end;
  }
  return marked.all();
}

function hlMd(text: string, from: number, to: number): Stretch[] {
  const lines = text.slice(from, to);
  const marked = new Marked(lines, 0, lines.length);
  for (const { 0: line, index } of lines.matchAll(/^#{1,6} .*$/gm)) marked.mark(index, index + line.length, 'k');
  return marked.all();
}

const plain = (text: string, from: number, to: number): Stretch[] => new Marked(text, from, to).all();

const HIGHLIGHTERS: [kind: RegExp, run: typeof plain][] = [
  [SCRIPT, hlJs],
  [MARKUP, hlHtml],
  [/\.css$/i, hlCss],
  [/\.md$/i, hlMd],
];

/** Splits a text into tokens, by the ending of its file name. `from` and `to` limit the result to some lines. */
export function highlight(path: string, text: string, from = 0, to = text.length): Stretch[] {
  const [, run] = (text.length <= LONGEST && HIGHLIGHTERS.find(([kind]) => kind.test(path))) || [null, plain];
  return run(text, from, to);
}
