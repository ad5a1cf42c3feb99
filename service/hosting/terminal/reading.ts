import { createReadStream } from 'node:fs';
import { setImmediate as othersTurn } from 'node:timers/promises';
import { atMost } from '#common/atmost';
import { refuse } from '../../base/refusal';

/** Files are read piece by piece, as far as somebody wants to see them: in between, everybody else has their turn. */
const oneByOne = atMost(1);

/** What the terminal shows at most. */
export const LONGEST_OUT = 200_000;
/** A longer line is read as several. */
const LONGEST_LINE = 1 << 20;

/** The text of a file in pieces. What is no text is refused. */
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

/** The lines of a file, many at a time. */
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
