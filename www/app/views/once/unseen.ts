/** The service's answer to the one request for a view-once file. */
export interface OnceMedia {
  url: string;
  kind?: string;
  /** `ends` is the end of the viewing time by this device's clock, `ttl` its whole length in seconds. */
  ends: number;
  ttl: number;
}

/** Files that were requested but never shown, by message: a failed download doesn't count as the view. */
export const unseen = new Map<number | null, OnceMedia>();

/** Messages whose request got no answer. The service may count them as viewed, but will repeat its answer. */
export const unheard = new Set<number | null>();

/** Whether a message that counts as viewed can be opened again. */
export const isUnseen = (id: number | null): boolean => unheard.has(id) || (unseen.get(id)?.ends ?? 0) > Date.now();
