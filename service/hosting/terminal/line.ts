import type { TermAnswer } from '#common/records/studio';
import { refuse } from '../../base/refusal';
import type { Service } from '../../base/service';
import type { Hosted } from '../hosted';
import type { Project } from '../project';

export interface TypedLine {
  service: Service;
  hosted: Hosted;
  project: Project;
  /** The current folder. */
  cwd: string;
  /** The words after the command, and the same as one text. */
  args: string[];
  rest: string;
}

export interface Command {
  usage: string;
  about: string;
  /** Takes the rest of the line unchanged, as for code. */
  raw?: boolean;
  run: (line: TypedLine) => string | TermAnswer | Promise<string>;
}

/** A word of a command, without quotes. */
export interface Word {
  text: string;
  /** Where it begins. */
  at: number;
  /** False if it begins with a quote: then it is always text, and never an operator like `>`. */
  bare: boolean;
}

/** Splits a line into words. Quotes keep words together; one that isn't closed is an ordinary character. */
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

/** The text between two quotes. In double ones, a backslash escapes the next character. */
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
