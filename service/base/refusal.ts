import type { RefusalCode } from '#common/refusals';

/** Further fields of a refusal's body. Programs tell refusals apart by `code`, never by their text. */
export interface More {
  code?: RefusalCode;
  /** The time, in ms, from which it may be tried again. */
  retry_at?: number;
  [field: string]: unknown;
}

/** Thrown to refuse a request. The message is shown to the user. */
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
