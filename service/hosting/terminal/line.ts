import type { TermAnswer } from '#common/records/studio';
import { refuse } from '../../base/refusal';
import type { Service } from '../../base/service';
import type { Hosted } from '../hosted';
import type { Project } from '../project';

export interface Line {
  service: Service;
  hosted: Hosted;
  project: Project;
  /** The folder in which the line is run. */
  cwd: string;
  /** Its words, and all that follows the first one. */
  args: string[];
  rest: string;
}

export interface Command {
  usage: string;
  about: string;
  /** Takes the rest of the line as it stands: code, for instance. */
  raw?: boolean;
  run: (line: Line) => string | TermAnswer | Promise<string>;
}

/** A word of a line, without its quotes. */
export interface Word {
  text: string;
  /** Where it begins. */
  at: number;
  /** What begins in quotes is a text, and never a sign of the terminal's. */
  bare: boolean;
}

/** What stands in quotes holds together. A quote that nothing closes is a sign like others. */
export function wordsIn(line: string): Word[] {
  const words: Word[] = [];
  const single = new Set<string>();
  let word: Word | undefined;
  for (let at = 0; at < line.length; at++) {
    const sign = line[at];
    if (/\s/.test(sign)) {
      word = undefined;
      continue;
    }
    const quoted = (sign === '"' || sign === "'") && !single.has(sign) ? closed(line, at) : undefined;
    if (!quoted && /["']/.test(sign)) single.add(sign);
    if (!word) words.push((word = { text: '', at, bare: !quoted }));
    word.text += quoted?.text ?? sign;
    at = quoted?.end ?? at;
  }
  return words;
}

/** What stands between two quotes. In double ones, a backslash takes the next sign as it is. */
function closed(line: string, start: number): { text: string; end: number } | undefined {
  const parts: string[] = [];
  for (let at = start + 1; at < line.length; at++) {
    if (line[at] === line[start]) return { text: parts.join(''), end: at };
    if (line[at] === '\\' && line[start] === '"') at++;
    parts.push(line[at] ?? '');
  }
  return undefined;
}

export const wordsOf = (line: string): string[] => wordsIn(line).map(({ text }) => text);

export const nameOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1);
export const one = (args: string[], what = 'имя файла'): string => args[0] ?? refuse(400, `Напишите ${what}`);
export const optionsOf = (args: string[]): { flags: string; names: string[] } => ({
  flags: args.filter((arg) => /^-[a-z]+$/i.test(arg)).join(''),
  names: args.filter((arg) => !/^-[a-z]+$/i.test(arg)),
});
