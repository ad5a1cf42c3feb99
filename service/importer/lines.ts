import { refuse } from '../base/refusal';

const LONGEST = 1024 * 1024;

/** Reads a text of any size line by line. Each step returns the lines that are complete. */
export async function* linesOf(source: AsyncIterable<Buffer>): AsyncGenerator<string[]> {
  const decoder = new TextDecoder();
  let rest = '';
  for await (const bytes of source) {
    const lines = (rest + decoder.decode(bytes, { stream: true })).split('\n');
    rest = lines.pop() as string;
    if (rest.length > LONGEST) refuse(400, 'Это не похоже на экспорт переписки');
    yield lines;
  }
  yield [rest];
}
