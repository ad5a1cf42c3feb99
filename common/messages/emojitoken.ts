const TAG_ZERO = 0xe0030;

/** How a text carries a custom emoji: the ordinary one that stands for it, and its number in signs that nobody sees. */
export const ceToken = (id: number, fallback = '🙂'): string =>
  `${fallback}\u{E0065}${Array.from(String(id), (digit) => String.fromCodePoint(TAG_ZERO + Number(digit))).join('')}\u{E007F}`;
