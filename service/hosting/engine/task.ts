import type { Done } from '../../bots/updates';

/**
 * An update or request that the script is handling. Whatever follows from it belongs to the same task: answers to its requests, and
 * timers that it has set.
 */
export class Task {
  /** Requests to the service without an answer. */
  asks = 0;
  /** Called when the task is over. */
  end = (): void => {};
  private names = new Map<string, number>();

  constructor(
    /** The id of the update, or 0. */
    readonly update: number,
    /** What an earlier process has done for the update, and this one hasn't repeated yet. */
    private done: Done[] = [],
  ) {}

  /** A name for a request that is the same when the update is repeated: the first `sendMessage`, the second one. */
  nameOf(method: string): string {
    const count = (this.names.get(method) ?? 0) + 1;
    this.names.set(method, count);
    return `${method} ${count}`;
  }

  /** Whether an earlier process has already done the next thing of this name. */
  again(of: Done['of'], name: string): Done | undefined {
    const at = this.done.findIndex((one) => one.of === of && one.name === name);
    return at < 0 ? undefined : this.done.splice(at, 1)[0];
  }

  /** The storage before an earlier process changed it, so that a repeated `incr` gets the same result. */
  get past(): Record<string, string | null> | undefined {
    if (!this.done.length) return undefined;
    const known = this.done.flatMap(({ of, name, was }) => (of === 'key' && was ? [[name, was.value]] : []));
    return Object.fromEntries(known.reverse());
  }
}
