import type { RefusalCode } from '#common/refusals';

/** What joins the body of a refusal. Programs tell refusals apart by their `code`, never by their words. */
export interface More {
  code?: RefusalCode;
  /** When it may be tried again, in ms. */
  retry_at?: number;
  [field: string]: unknown;
}

/** An answer that refuses. The text is for the person who asked. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
    readonly more: More = {},
  ) {
    super(message);
  }
}

export function refuse(status: number, message: string, more?: More): never {
  throw new Refusal(status, message, more);
}
