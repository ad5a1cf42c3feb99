import type { Answer, Ask, FromScript, Reply } from '../engine/talk';

/** The script's only connection to its process: JSON texts go in and out through `door`. */

const surroundings = globalThis as unknown as { door?: (text: string) => string; loaded?: unknown };
const door = surroundings.door as (text: string) => string;
delete surroundings.door;

/** Kept from before the script runs, which may replace them. */
export const { parse, stringify } = JSON;

/** Sends a message to the process and returns the reply. Throws if it was refused. */
export function post(message: FromScript): unknown {
  const { result, error } = parse(door(stringify(message))) as Reply;
  if (error !== undefined) throw new Error(error);
  return result;
}

/** Compiles a file of the project and returns its function. */
export function load(path: string, first: boolean): (...given: unknown[]) => unknown {
  post({ t: 'load', path, first });
  const { loaded } = surroundings;
  delete surroundings.loaded;
  return loaded as () => unknown;
}

/** An error as text, with its position in the script. */
export function wordsOf(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const place = (error.stack ?? '').split('\n').filter((line) => line.trim() && !/vantiro|\(native\)/.test(line));
  return [error.name === 'Error' ? error.message : `${error.name}: ${error.message}`, ...place].join('\n');
}

/** The promise of an answer. If the script doesn't use it, a refusal is written to the log. */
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

/** Sends a request to the service and waits for the answer. */
export function ask(kind: Ask['kind'], name: string, params: unknown): Promise<unknown> {
  const id = ++last;
  let settle: (answer: Answer) => void = () => {};
  // Created here, so that its stack shows where in the script the request was made.
  const refusal = new Error();
  const answer = new Answered<unknown>((done, fail) => {
    settle = ({ result, error }) => (error === undefined ? done(result) : fail(Object.assign(refusal, { message: error })));
  });
  post({ t: 'ask', id, kind, name, params });
  waiting.set(id, { answer, refusal, settle });
  return answer;
}

export function answered(message: Answer): void {
  const asked = waiting.get(message.id);
  if (!asked) return;
  waiting.delete(message.id);
  asked.settle(message);
  if (message.error !== undefined && Answered.overlooked(asked.answer)) post({ t: 'log', level: 'error', text: wordsOf(asked.refusal) });
}
