/** The moment at which a clock shows a time, given as if that were the time in Greenwich. */
export type Clock = (shown: number) => number;

const HOUR = 3_600_000;

/** The clocks of a place such as "Europe/Moscow", with its summer times; those of this machine where the place is unknown. */
export function clockOf(timeZone?: string): Clock {
  const options = { timeZone, timeZoneName: 'longOffset' } as const;
  let names: Intl.DateTimeFormat;
  try {
    names = new Intl.DateTimeFormat('en', options);
  } catch {
    names = new Intl.DateTimeFormat('en', { ...options, timeZone: undefined });
  }
  // The difference is looked up once for each hour: a history may have a million messages.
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
  // A time that is none, from a damaged line, stays one.
  return (shown) => (Number.isNaN(shown) ? shown : shown - ahead(shown - ahead(shown)));
}
