const UNSAFE = ['javascript:', 'vbscript:', 'data:'];

/** The browser's own reading of the address decides: blanks and line breaks inside `java script:` don't hide it. */
export const isSafeLink = (address: string): boolean =>
  !URL.canParse(address, 'https://relative') || !UNSAFE.includes(new URL(address, 'https://relative').protocol);
