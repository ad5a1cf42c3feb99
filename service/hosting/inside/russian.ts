import { post } from './door';

/**
 * `Intl`, `toLocaleString` and the like, in Russian and for Moscow by default. The engine has no `Intl`, so the process around it
 * does the formatting.
 */

type Options = Record<string, unknown>;
type Locales = string | string[];

const ask = (of: string, act: string, locales: Locales = 'ru', options: Options = {}, ...given: unknown[]): unknown =>
  post({ t: 'words', of, act, locales, options, given });

const plain = (value: unknown): unknown => value;
/** Numbers that JSON can't hold, as Infinity, are sent as texts. */
const number = (value: unknown): unknown => (typeof value === 'number' && Number.isFinite(value) ? value : String(value));
const moment = (value: unknown): number => Number(value ?? Date.now());

/** A format of `Intl`, which works with and without `new`. */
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

/** Simple texts are compared here, since sorting a list takes thousands of comparisons. */
const SIMPLE = /^[ \da-zа-яё]*$/i;
/** The order of Russian dictionaries: "ё" counts as "е", and Latin letters come last. */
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

/** Formats a date, with default options if the script has chosen none. */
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
