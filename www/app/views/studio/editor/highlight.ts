import { MARKUP, SCRIPT } from './kinds';

/**
 * Colours for code. A text is cut into stretches that give it back unchanged when they are put together; some carry a mark.
 * Each highlighter goes over the text once, however odd it is: what was looked for in vain isn't looked for again.
 */

/** Comment, string, number, keyword, name of a function or property. */
export type Mark = 'c' | 's' | 'n' | 'k' | 'f';
export type Stretch = [text: string, mark?: Mark];

/** Longer texts stay plain. */
const LONGEST = 300_000;

const KW = new Set(
  `await async break case catch class const continue default delete do else export extends finally for from function if import in
  instanceof let new of return static super switch this throw try typeof var void while yield true false null undefined require
  module exports`.split(/\s+/),
);

/** Collects the stretches of a text: what lies between two marked ones is plain. */
class Marked {
  readonly stretches: Stretch[] = [];
  private done = 0;

  constructor(private readonly text: string) {}

  mark(from: number, to: number, mark: Mark): void {
    if (from > this.done) this.stretches.push([this.text.slice(this.done, from)]);
    this.stretches.push([this.text.slice(from, to), mark]);
    this.done = to;
  }

  all(): Stretch[] {
    if (this.done < this.text.length) this.stretches.push([this.text.slice(this.done)]);
    return this.stretches;
  }
}

/** Where a pattern that begins exactly there ends; -1 when it doesn't. */
function endOf(pattern: RegExp, text: string, from: number): number {
  pattern.lastIndex = from;
  return pattern.test(text) ? pattern.lastIndex : -1;
}

/** Where something stands next. Once it is nowhere, nobody looks again. */
function finder(text: string, wanted: string): (from: number) => number {
  let known = 0;
  return (from) => {
    if (known >= 0 && known < from) known = text.indexOf(wanted, from);
    else if (known === 0) known = text.indexOf(wanted);
    return known;
  };
}

const JS =
  /(\/\/[^\n]*|\/\*(?:[^*]|\*(?!\/))*(?:\*\/)?)|(`(?:\\[\s\S]|[^`\\])*`?|"(?:\\[^\n]|[^"\\\n])*"?|'(?:\\[^\n]|[^'\\\n])*'?)|(\b\d[\d_]*(?:\.\d+)?(?:e[+-]?\d+)?\b)|[A-Za-z_$][\w$]*/g;
const CALL = /\s*\(/y;

/** Scripts and JSON. */
export function hlJs(text: string): Stretch[] {
  const marked = new Marked(text);
  for (const { 0: token, 1: comment, 2: string, 3: number, index } of text.matchAll(JS)) {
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

/** Pages, pictures in text, and other markup. */
export function hlHtml(text: string): Stretch[] {
  const marked = new Marked(text);
  const closer = finder(text, '-->');
  for (let at = text.indexOf('<'); at >= 0; at = text.indexOf('<', at)) {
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
    for (const { 0: whole, 1: name, 2: value, index } of text.slice(named, end).matchAll(ATTRIBUTE)) {
      if (!value) continue;
      const from = named + index;
      marked.mark(from, from + name.length, 'f');
      marked.mark(from + name.length + 1, from + whole.length, 's');
    }
    at = end + 1;
  }
  return marked.all();
}

const LINE = /[^{}\n]*/y;
const STEP = /[\w-]+|[^\w/\n{}-]+|\/\*|[/\n{}]/y;
const COLON = /\s*:/y;

/** Style sheets. */
export function hlCss(text: string): Stretch[] {
  const marked = new Marked(text);
  const closer = finder(text, '*/');
  /** Up to here the line is known to lead to no brace. */
  let plain = 0;
  let at = 0;
  while (at < text.length) {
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

function hlMd(text: string): Stretch[] {
  const marked = new Marked(text);
  for (const { 0: line, index } of text.matchAll(/^#{1,6} .*$/gm)) marked.mark(index, index + line.length, 'k');
  return marked.all();
}

/** Cuts a text into stretches, as the name of its file asks. */
export function highlight(path: string, text: string): Stretch[] {
  if (text.length <= LONGEST) {
    if (SCRIPT.test(path)) return hlJs(text);
    if (MARKUP.test(path)) return hlHtml(text);
    if (/\.css$/i.test(path)) return hlCss(text);
    if (/\.md$/i.test(path)) return hlMd(text);
  }
  return text ? [[text]] : [];
}
