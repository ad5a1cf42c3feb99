import type { PlayerTrack } from './track';

export function shuffled<T>(items: readonly T[]): T[] {
  const list = [...items];
  for (let i = list.length - 1; i > 0; i--) {
    const j = Math.floor(Math.random() * (i + 1));
    [list[i], list[j]] = [list[j], list[i]];
  }
  return list;
}

/** A list of tracks, and which of them is the current one. */
export class Queue {
  list: readonly PlayerTrack[] = [];
  index = -1;
  /** The order before shuffling. */
  private ordered: readonly PlayerTrack[] | null = null;

  get current(): PlayerTrack | undefined {
    return this.list[this.index];
  }

  get next(): PlayerTrack | undefined {
    return this.list[this.index + 1];
  }

  get isShuffled(): boolean {
    return !!this.ordered;
  }

  set(list: readonly PlayerTrack[], index: number): void {
    this.list = [...list];
    this.index = index;
    this.ordered = null;
  }

  add(tracks: readonly PlayerTrack[]): void {
    this.list = [...this.list, ...tracks];
  }

  /** Puts all other tracks behind the current one, in random order. */
  shuffle(): void {
    const { current, index, list } = this;
    if (!current) return;
    this.ordered = list;
    this.list = [current, ...shuffled(list.filter((_, i) => i !== index))];
    this.index = 0;
  }

  /** Restores the order. If the current track was added since, it comes first. */
  restore(): void {
    const { current, ordered } = this;
    if (!ordered || !current) return;
    const at = ordered.indexOf(current);
    this.list = at < 0 ? [current, ...ordered] : ordered;
    this.index = Math.max(0, at);
    this.ordered = null;
  }
}
