/** What the service answers once, and never again. */
export interface OnceMedia {
  url: string;
  kind?: string;
  /** When the window ends in which it may be seen, by this device's clock, and how long the whole window is in seconds. */
  ends: number;
  ttl: number;
}

/** What was opened and never came, by message: a broken download isn't the one view. */
export const unseen = new Map<number | null, OnceMedia>();

/** What was to be opened, with the answer lost: the service may count it as viewed, and answers once more. */
export const unheard = new Set<number | null>();

/** Whether a message that counts as viewed can be opened again, as long as the service still has its file. */
export const isUnseen = (id: number | null): boolean => unheard.has(id) || (unseen.get(id)?.ends ?? 0) > Date.now();
