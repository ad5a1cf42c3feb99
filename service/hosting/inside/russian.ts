import { say } from './door';

/**
 * Dates, sums and sorting as people read them. The script's machine knows no language, so what is around it answers: in
 * Russian and for Moscow, unless the script says otherwise.
 */

type Options = Record<string, unknown>;
type Locales = string | string[];

const ask = (of: string, act: string, locales: Locales = 'ru', options: Options = {}, ...given: unknown[]): unknown =>
  say({ t: 'words', of, act, locales, options, given });

const plain = (value: unknown): unknown => value;
/** Texts say what numbers can't that have no end, or too many digits. */
const number = (value: unknown): unknown => (typeof value === 'number' && Number.isFinite(value) ? value : String(value));
const moment = (value: unknown): number => Number(value ?? Date.now());

/** One of the formats of `Intl`, which scripts make with `new` or without. */
const format = (of: string, sent: (value: unknown) => unknown, acts = ['format', 'formatToParts']) => {
  function Format(locales?: Locales, options?: Options) {
    const way = (act: string) => [act, (...given: unknown[]) => ask(of, act, locales, options, ...given.map(sent))];
    return Object.fromEntries([...acts, 'resolvedOptions'].map(way));
  }
  return Format;
};

const formats = {
  NumberFormat: format('NumberFormat', number),
  DateTimeFormat: format('DateTimeFormat', moment),
  PluralRules: format('PluralRules', number, ['select']),
  RelativeTimeFormat: format('RelativeTimeFormat', plain),
  ListFormat: format('ListFormat', plain),
  Collator: format('Collator', String, ['compare']),
};

/** Words of letters and digits are compared here: to sort a list takes thousands of comparisons. */
const SIMPLE = /^[ \da-zа-яё]*$/i;
/** As dictionaries have it: "ё" counts as "е", and Latin letters come last. */
const ordered = (text: string): string =>
  text
    .toLowerCase()
    .replaceAll('ё', 'е')
    .replace(/[a-z]/g, (letter) => String.fromCharCode(letter.charCodeAt(0) + 0x1000));

function compare(one: string, other: string, locales?: Locales, options?: Options): number {
  if (one === other) return 0;
  if (!locales && !options && SIMPLE.test(one) && SIMPLE.test(other)) {
    const [first, second] = [ordered(one), ordered(other)];
    if (first !== second) return first < second ? -1 : 1;
  }
  return Number(ask('Collator', 'compare', locales, options, one, other));
}

const DAY = { day: '2-digit', month: '2-digit', year: 'numeric' };
const TIME = { hour: '2-digit', minute: '2-digit', second: '2-digit' };

/** What a date shows where the script doesn't choose. */
const date = (usual: Options) =>
  function (this: Date, locales?: Locales, options: Options = {}) {
    const chooses = Object.keys(options).some((name) => !/^(?:timeZone|hour12|hourCycle)$/.test(name));
    return ask('DateTimeFormat', 'format', locales, chooses ? options : { ...usual, ...options }, Number(this));
  };

export function speakRussian(): void {
  const ways: [type: { prototype: object }, name: string, run: (...given: never[]) => unknown][] = [
    [Date, 'toLocaleString', date({ ...DAY, ...TIME })],
    [Date, 'toLocaleDateString', date(DAY)],
    [Date, 'toLocaleTimeString', date(TIME)],
    [
      Number,
      'toLocaleString',
      function (this: number, locales?: Locales, options?: Options) {
        return ask('NumberFormat', 'format', locales, options, number(Number(this)));
      },
    ],
    [
      String,
      'localeCompare',
      function (this: string, other: string, locales?: Locales, options?: Options) {
        return compare(String(this), String(other), locales, options);
      },
    ],
  ];
  for (const [type, name, value] of ways) Object.defineProperty(type.prototype, name, { value, writable: true, configurable: true });
  Object.assign(globalThis, { Intl: formats });
}
