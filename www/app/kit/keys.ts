/** The Latin letter of a key, also where another alphabet is set: Ctrl+Ы saves as Ctrl+S does. Nothing for keys without one. */
export const letterOf = ({ key, code }: KeyboardEvent): string =>
  /^[a-z]$/i.test(key) ? key.toLowerCase() : (/^Key([A-Z])$/.exec(code)?.[1].toLowerCase() ?? '');
