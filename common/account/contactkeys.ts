/**
 * The one form in which phone numbers and email addresses are hashed. Client and service must get the same hash, so this must never
 * change.
 */

/** The digits of a phone number with its country code, however it was written. Null for too few or too many. */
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

/** The user's own number from a field that begins with "+7": people may type the 8 or +7 again. */
export const typedPhone = (text: string): string | null => normPhone(text)?.replace(/^7[78](\d{10})$/, '7$1') ?? null;
