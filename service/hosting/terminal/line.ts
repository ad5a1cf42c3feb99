import type { TermAnswer } from '../../../www/app/views/studio/types';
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
  run: (line: Line) => string | TermAnswer | Promise<string>;
}

const QUOTED = /"((?:[^"\\]|\\.)*)"|'([^']*)'/g;

/** The words of a line. What stands in quotes holds together. */
export const wordsOf = (line: string): string[] =>
  (line.match(/(?:"(?:[^"\\]|\\.)*"|'[^']*'|\S)+/g) ?? []).map((word) =>
    word.replace(QUOTED, (_, double?: string, single = '') => double?.replace(/\\(.)/g, '$1') ?? single),
  );

export const nameOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1);
export const one = (args: string[], what = 'имя файла'): string => args[0] ?? refuse(400, `Напишите ${what}`);
export const optionsOf = (args: string[]): { flags: string; names: string[] } => ({
  flags: args.filter((arg) => /^-[a-z]+$/i.test(arg)).join(''),
  names: args.filter((arg) => !/^-[a-z]+$/i.test(arg)),
});
