const TAG_ZERO = 0xe0030;

/** A custom emoji within a text: an ordinary emoji, followed by its id in invisible characters. */
export const ceToken = (id: number, fallback = '🙂'): string =>
  `${fallback}\u{E0065}${Array.from(String(id), (digit) => String.fromCodePoint(TAG_ZERO + Number(digit))).join('')}\u{E007F}`;
