import type { Message } from '#common/types';

/** A message that follows another within so many ms appears without an animation. */
const CALM = 700;

/** A message's id, or the temporary id of a pending copy. */
export const keyOf = (message: Message): number => (message.id ?? message.temp) as number;

/** The key of a row's message; `NaN` for a day line or an empty state. */
export const keyAt = (row: Element): number => Number((row as HTMLElement).dataset.id ?? (row as HTMLElement).dataset.temp);

/** The messages that have a row in the list, as they were when the row was drawn. `draw.ts` keeps both in line. */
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

  of(row: Element): Message | undefined {
    return this.messages.get(keyAt(row));
  }

  set(message: Message): void {
    this.messages.set(keyOf(message), message);
  }

  delete(key: number): void {
    this.messages.delete(key);
  }

  /** Replaces all messages and returns the old ones by key. */
  replace(messages: readonly Message[]): ReadonlyMap<number, Message> {
    const old = this.messages;
    this.messages = new Map(messages.map((message) => [keyOf(message), message]));
    return old;
  }

  /** Called for each new message at the end. Returns whether it comes alone, not in a rush of messages. */
  grow(): boolean {
    const now = performance.now();
    const calm = now - this.grownAt > CALM;
    this.grownAt = now;
    return calm;
  }
}
