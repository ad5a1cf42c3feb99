/** A change of the text: the part from `from` to `to` is replaced, then `select` is selected. */
export interface Edit {
  from: number;
  to: number;
  text: string;
  select: [from: number, to: number];
}

const INDENT = '  ';

const lineStart = (text: string, at: number): number => text.lastIndexOf('\n', at - 1) + 1;

const insert = (from: number, to: number, text: string): Edit => ({
  from,
  to,
  text,
  select: [from + text.length, from + text.length],
});

const replace = (from: number, to: number, text: string): Edit => ({ from, to, text, select: [from, from + text.length] });

/** Indents the selected lines, or with `out` unindents them. Within one line, spaces are inserted. */
export function indent(text: string, start: number, end: number, out: boolean): Edit {
  if (!text.slice(start, end).includes('\n')) return insert(start, end, INDENT);
  const from = lineStart(text, start);
  const lines = text.slice(from, end);
  // A last line of which nothing is selected stays as it is.
  return replace(from, end, out ? lines.replace(/^ {1,2}/gm, '') : lines.replace(/^(?=[\s\S])/gm, INDENT));
}

/** Inserts a line break and the same indentation, with one more level after an opening bracket. */
export function newLine(text: string, start: number, end: number): Edit {
  const before = text.slice(lineStart(text, start), start);
  return insert(start, end, `\n${/^\s*/.exec(before)![0]}${/[{[(]\s*$/.test(before) ? INDENT : ''}`);
}

/** Comments the selected lines out, or uncomments them if all are comments. */
export function comment(text: string, start: number, end: number): Edit {
  const from = lineStart(text, start);
  const next = text.indexOf('\n', end);
  const to = next < 0 ? text.length : next;
  const lines = text.slice(from, to).split('\n');
  const isDone = lines.every((line) => /^\s*(?:\/\/|$)/.test(line));
  const turned = lines.map((line) => (isDone ? line.replace(/^(\s*)\/\/ ?/, '$1') : line.replace(/^(\s*)(?=\S)/, '$1// ')));
  return replace(from, to, turned.join('\n'));
}
