/** Formats dates, numbers and lists for scripts, whose engine has no `Intl`. */

const ACTS: Record<string, string[]> = {
  NumberFormat: ['format', 'formatToParts', 'resolvedOptions'],
  DateTimeFormat: ['format', 'formatToParts', 'resolvedOptions'],
  PluralRules: ['select', 'resolvedOptions'],
  RelativeTimeFormat: ['format', 'formatToParts', 'resolvedOptions'],
  ListFormat: ['format', 'formatToParts', 'resolvedOptions'],
  Collator: ['compare', 'resolvedOptions'],
};
const MOST = 100;

type Format = Record<string, (...given: unknown[]) => unknown>;
/** Creating a format is far slower than using it. */
const formats = new Map<string, Format>();

/** A call of `Intl`: the format, its method, languages and options. */
export interface Wording {
  of: string;
  act: string;
  locales: unknown;
  options: object;
  given: unknown[];
}

export function worded({ of, act, locales, options, given }: Wording): unknown {
  if (!Object.hasOwn(ACTS, of) || !ACTS[of].includes(act) || !Array.isArray(given)) throw new Error('Такого здесь нет');
  const key = JSON.stringify([of, locales, options]);
  let format = formats.get(key);
  if (!format) {
    const settings = of === 'DateTimeFormat' ? { timeZone: 'Europe/Moscow', ...options } : options;
    format = new (Intl as unknown as Record<string, new (...how: unknown[]) => Format>)[of](locales, settings);
    if (formats.size >= MOST) formats.clear();
    formats.set(key, format);
  }
  return format[act](...given);
}
