/** Turns a time as a clock in some place shows it, read as UTC, into the real time. */
export type Clock = (shown: number) => number;

const HOUR = 3_600_000;

/** The clock of a time zone such as "Europe/Moscow", with daylight saving time. Without a valid one, that of this machine. */
export function clockOf(timeZone?: string): Clock {
  const options = { timeZone, timeZoneName: 'longOffset' } as const;
  let names: Intl.DateTimeFormat;
  try {
    names = new Intl.DateTimeFormat('en', options);
  } catch {
    names = new Intl.DateTimeFormat('en', { ...options, timeZone: undefined });
  }
  // The offset is cached for each hour, since a history may have a million messages.
  const known = new Map<number, number>();
  const ahead = (at: number): number => {
    const hour = Math.floor(at / HOUR);
    let ms = known.get(hour);
    if (ms === undefined) {
      const [, sign, hours, minutes] = /GMT([+-])(\d+):(\d+)/.exec(names.format(hour * HOUR)) ?? ['', '+', 0, 0];
      ms = (sign === '-' ? -1 : 1) * (Number(hours) + Number(minutes) / 60) * HOUR;
      known.set(hour, ms);
    }
    return ms;
  };
  // An invalid time stays invalid.
  return (shown) => (Number.isNaN(shown) ? shown : shown - ahead(shown - ahead(shown)));
}
