import type { Done } from '../../bots/updates';

/**
 * Something that the script was told of and deals with: an update, or what somebody waits for. The script's work belongs to the task
 * from which it follows: what it hears at first, and later each answer and each timer that the task has asked for.
 */
export class Task {
  /** Questions to the service that have no answer yet. */
  asks = 0;
  /** It is over. */
  end = (): void => {};
  private names = new Map<string, number>();

  constructor(
    /** The number of the update; 0 for anything else. */
    readonly update: number,
    /** What the last process has done about it, as far as this one hasn't come to it yet. */
    private done: Done[] = [],
  ) {}

  /** A name for a question that it has again when everything is done anew: the first message, the second one. */
  nameOf(method: string): string {
    const count = (this.names.get(method) ?? 0) + 1;
    this.names.set(method, count);
    return `${method} ${count}`;
  }

  /** What the last process has made of the next thing, if it has come as far. */
  again(of: Done['of'], name: string): Done | undefined {
    const at = this.done.findIndex((one) => one.of === of && one.name === name);
    return at < 0 ? undefined : this.done.splice(at, 1)[0];
  }

  /** What stood in the storage before the last process wrote there: whoever counts on comes to the same number again. */
  get past(): Record<string, string | null> | undefined {
    if (!this.done.length) return undefined;
    const known = this.done.flatMap(({ of, name, was }) => (of === 'key' && was ? [[name, was.value]] : []));
    return Object.fromEntries(known.reverse());
  }
}
