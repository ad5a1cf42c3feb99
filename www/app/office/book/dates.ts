const DAY = 86_400_000;
/** The serial number of 1 January 1970. */
const EPOCH = 25_569;

/** A date's serial number as "2023-03-15", or "2023-03-15 12:00" with a part of a day; null outside the calendar's years 0 to 9999. */
export function excelDate(serial: number): string | null {
  const date = new Date(Math.round((serial - EPOCH) * DAY));
  if (Number.isNaN(date.getTime())) return null;
  const text = date.toISOString();
  // Other years are written with a sign and six digits.
  if (!/^\d/.test(text)) return null;
  return Number.isInteger(serial) ? text.slice(0, 10) : text.slice(0, 16).replace('T', ' ');
}
