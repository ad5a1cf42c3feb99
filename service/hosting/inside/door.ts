import type { Answer, Ask, FromScript, Reply } from '../engine/talk';

/** Here the only way out of a script's machine ends: text goes through it, and text comes back. */

const surroundings = globalThis as unknown as { door?: (text: string) => string; loaded?: unknown };
const door = surroundings.door as (text: string) => string;
delete surroundings.door;

/** As they were before the script came, which may put anything in their place. */
export const { parse, stringify } = JSON;

/** Says something to what is around the machine. What can't be done throws. */
export function say(message: FromScript): unknown {
  const { result, error } = parse(door(stringify(message))) as Reply;
  if (error !== undefined) throw new Error(error);
  return result;
}

/** Has a file of the project compiled, and gives its function. */
export function load(path: string, first: boolean): (...given: unknown[]) => unknown {
  say({ t: 'load', path, first });
  const { loaded } = surroundings;
  delete surroundings.loaded;
  return loaded as () => unknown;
}

/** An error in words, with the place in the script where it happened. */
export function wordsOf(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const place = (error.stack ?? '').split('\n').filter((line) => line.trim() && !/vantiro|\(native\)/.test(line));
  return [error.name === 'Error' ? error.message : `${error.name}: ${error.message}`, ...place].join('\n');
}

/** The answer of the service. Where a script doesn't look at it, a refusal still gets into the journal. */
class Answered<T> extends Promise<T> {
  private noticed = false;

  // biome-ignore lint/suspicious/noThenProperty: whoever calls it looks at the answer
  override then<A = T, B = never>(
    done?: ((value: T) => A | PromiseLike<A>) | null,
    failed?: ((reason: unknown) => B | PromiseLike<B>) | null,
  ): Promise<A | B> {
    this.noticed = true;
    return super.then(done, failed);
  }

  static overlooked(answer: Answered<unknown>): boolean {
    return !answer.noticed;
  }
}

const waiting = new Map<number, { answer: Answered<unknown>; refusal: Error; settle: (answer: Answer) => void }>();
let last = 0;

/** Asks the service to do something, and waits for how it went. */
export function ask(kind: Ask['kind'], name: string, params: unknown): Promise<unknown> {
  const id = ++last;
  let settle: (answer: Answer) => void = () => {};
  // Made here, it tells where in the script the question stands.
  const refusal = new Error();
  const answer = new Answered<unknown>((done, fail) => {
    settle = ({ result, error }) => (error === undefined ? done(result) : fail(Object.assign(refusal, { message: error })));
  });
  say({ t: 'ask', id, kind, name, params });
  waiting.set(id, { answer, refusal, settle });
  return answer;
}

export function answered(message: Answer): void {
  const asked = waiting.get(message.id);
  if (!asked) return;
  waiting.delete(message.id);
  asked.settle(message);
  if (message.error !== undefined && Answered.overlooked(asked.answer)) say({ t: 'log', level: 'error', text: wordsOf(asked.refusal) });
}
