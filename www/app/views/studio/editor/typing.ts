/** What a key does to a text: this part of it becomes another text, and then this is selected. */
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

/** Moves the selected lines in or out. Within one line it puts blanks in. */
export function indent(text: string, start: number, end: number, out: boolean): Edit {
  if (!text.slice(start, end).includes('\n')) return insert(start, end, INDENT);
  const from = lineStart(text, start);
  const lines = text.slice(from, end);
  // A line of which nothing is selected but its beginning stays where it is.
  return replace(from, end, out ? lines.replace(/^ {1,2}/gm, '') : lines.replace(/^(?=[\s\S])/gm, INDENT));
}

/** The next line begins where this one does, and further in after an opening bracket. */
export function newLine(text: string, start: number, end: number): Edit {
  const before = text.slice(lineStart(text, start), start);
  return insert(start, end, `\n${/^\s*/.exec(before)![0]}${/[{[(]\s*$/.test(before) ? INDENT : ''}`);
}

/** Turns the selected lines into comments, or back when all of them are some. */
export function comment(text: string, start: number, end: number): Edit {
  const from = lineStart(text, start);
  const next = text.indexOf('\n', end);
  const to = next < 0 ? text.length : next;
  const lines = text.slice(from, to).split('\n');
  const isDone = lines.every((line) => /^\s*(?:\/\/|$)/.test(line));
  const turned = lines.map((line) => (isDone ? line.replace(/^(\s*)\/\/ ?/, '$1') : line.replace(/^(\s*)(?=\S)/, '$1// ')));
  return replace(from, to, turned.join('\n'));
}
