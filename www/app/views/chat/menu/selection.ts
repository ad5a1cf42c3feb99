import type { Message } from '#common/types';

/** The selected messages. They stay selected when the list scrolls them out of memory. */
export class Selection {
  /** Null while the selection is off. */
  private picked: Map<number, Message> | null = null;

  get on(): boolean {
    return !!this.picked;
  }

  get size(): number {
    return this.picked?.size ?? 0;
  }

  /** From the oldest to the newest, as they were when they were selected. */
  get messages(): Message[] {
    return [...(this.picked ?? [])].sort(([a], [b]) => a - b).map(([, message]) => message);
  }

  has(id: number | null): boolean {
    return !!id && !!this.picked?.has(id);
  }

  begin(): void {
    this.picked ??= new Map();
  }

  add(id: number, message: Message): void {
    this.picked?.set(id, message);
  }

  drop(id: number): void {
    this.picked?.delete(id);
  }

  end(): void {
    this.picked = null;
  }
}
