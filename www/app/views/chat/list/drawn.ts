import type { Message } from '#common/types';

/** Messages that follow each other faster than this (ms) are there without a movement. */
const CALM = 700;

/** A message's id, or the temporary one of a copy that waits. */
export const keyOf = (message: Message): number => (message.id ?? message.temp) as number;

/** The key of a row's message; no number for a day or an empty state. */
export const keyAt = (row: Element): number => Number((row as HTMLElement).dataset.id ?? (row as HTMLElement).dataset.temp);

/** The messages that have a row in the list, as they were when it was built. `draw.ts` keeps it in line with the rows. */
export class DrawnRows {
  private messages = new Map<number, Message>();
  private grownAt = 0;

  get size(): number {
    return this.messages.size;
  }

  get all(): Message[] {
    return [...this.messages.values()];
  }

  has(message: Message): boolean {
    return this.messages.has(keyOf(message));
  }

  get(key: number): Message | undefined {
    return this.messages.get(key);
  }

  /** The message of a row. */
  of(row: Element): Message | undefined {
    return this.messages.get(keyAt(row));
  }

  set(message: Message): void {
    this.messages.set(keyOf(message), message);
  }

  delete(key: number): void {
    this.messages.delete(key);
  }

  /** From now on these have a row, and no others. Gives what was there before, by key. */
  replace(messages: readonly Message[]): ReadonlyMap<number, Message> {
    const old = this.messages;
    this.messages = new Map(messages.map((message) => [keyOf(message), message]));
    return old;
  }

  /** A message comes in at the end. Answers whether it comes alone, and not in a rush of them. */
  grow(): boolean {
    const now = performance.now();
    const calm = now - this.grownAt > CALM;
    this.grownAt = now;
    return calm;
  }
}
