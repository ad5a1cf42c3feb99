/**
 * Numbers and addresses in the one form in which they are compared. Both sides make their SHA-256 of it, so what is written
 * here must never change.
 */

/** The digits of a phone number with its country, however it was written; nothing when there are too few or too many. */
export function normPhone(text: string | null | undefined): string | null {
  const written = (text ?? '').replace(/[^\d+]/g, '');
  let digits = written.replaceAll('+', '');
  if (!written.startsWith('+')) {
    if (/^8\d{10}$/.test(digits)) digits = `7${digits.slice(1)}`;
    else if (/^9\d{9}$/.test(digits)) digits = `7${digits}`;
  }
  return /^\d{10,15}$/.test(digits) ? digits : null;
}

export function normEmail(text: string | null | undefined): string | null {
  const address = (text ?? '').trim().toLowerCase();
  return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(address) ? address : null;
}

/** The user's own number, typed after the "+7 " that stands there already: whoever goes on with 8 or +7 means it once. */
export const typedPhone = (text: string): string | null => normPhone(text)?.replace(/^7[78](\d{10})$/, '7$1') ?? null;
