/** An answer that refuses. The text is for the person who asked; `more` joins the body. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
    readonly more: object = {},
  ) {
    super(message);
  }
}

export function refuse(status: number, message: string, more?: object): never {
  throw new Refusal(status, message, more);
}
