/** The Latin letter of a key on any keyboard layout, so that Ctrl+Ы works as Ctrl+S. Empty for other keys. */
export const letterOf = ({ key, code }: KeyboardEvent): string =>
  /^[a-z]$/i.test(key) ? key.toLowerCase() : (/^Key([A-Z])$/.exec(code)?.[1].toLowerCase() ?? '');
