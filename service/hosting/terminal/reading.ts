import { createReadStream } from 'node:fs';
import { setImmediate as othersTurn } from 'node:timers/promises';
import { atMost } from '#common/atmost';
import { refuse } from '../../base/refusal';

/** Files are read in pieces, and only one file at a time, so that other requests run in between. */
const oneByOne = atMost(1);

/** The longest output of a command. */
export const LONGEST_OUT = 200_000;
/** Longer lines are split. */
const LONGEST_LINE = 1 << 20;

/** Reads a text file in pieces. Binary files are refused. */
export async function* textOf(file: string, name: string): AsyncGenerator<string> {
  const decoder = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true });
  const decoded = (part?: Buffer): string => {
    try {
      if (part?.includes(0)) throw new Error();
      return decoder.decode(part, { stream: !!part });
    } catch {
      return refuse(400, `${name} — не текст`);
    }
  };
  for await (const part of createReadStream(file)) {
    await oneByOne(othersTurn);
    yield decoded(part);
  }
  yield decoded();
}

/** Reads a file's lines, many at a time. */
export async function* linesOf(file: string, name: string): AsyncGenerator<string[]> {
  let rest = '';
  for await (const text of textOf(file, name)) {
    const lines = (rest + text).split('\n');
    rest = lines.pop() ?? '';
    if (rest.length >= LONGEST_LINE) {
      lines.push(rest);
      rest = '';
    }
    yield lines;
  }
  if (rest) yield [rest];
}
