import { stopwatch } from '#core/device/stopwatch';

/** So long the protected chats stay open after their code. */
export const OPEN_FOR = 300_000;

let open: (() => number) | null = null;

export const isUnlocked = (): boolean => !!open && open() < OPEN_FOR;

/** The chats that this page is protecting, whose user is at it. */
export const protecting = new Set<number>();

/** Only whoever has just given the code, or proved who they are, may open them. */
export const setOpened = (opened: boolean): void => {
  open = opened ? stopwatch() : null;
};
