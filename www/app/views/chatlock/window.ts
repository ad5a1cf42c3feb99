import { stopwatch } from '#core/device/stopwatch';

/** Protected chats stay open for so many ms after the code. */
export const OPEN_FOR = 300_000;

let open: (() => number) | null = null;

export const isUnlocked = (): boolean => !!open && open() < OPEN_FOR;

/** Chats that this page is protecting right now: the service's frame about them needs no reaction. */
export const protecting = new Set<number>();

/** Call this with `true` only after the code, or after fingerprint or face. */
export const setOpened = (opened: boolean): void => {
  open = opened ? stopwatch() : null;
};
