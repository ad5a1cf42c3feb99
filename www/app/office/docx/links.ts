const UNSAFE = ['javascript:', 'vbscript:', 'data:'];

/** Checks the parsed address: spaces and line breaks inside `java script:` don't hide it. */
export function isSafeLink(address: string): boolean {
  const base = 'https://relative';
  return URL.canParse(address, base) && !UNSAFE.includes(new URL(address, base).protocol);
}
