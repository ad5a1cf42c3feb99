import type { PersonResult } from '#common/types';

/** What the user looks for. It stays for as long as the application runs. */
export const filter = {
  /** The words of the search field. */
  q: '',
  city: '',
  /** 0 is no bound. */
  age_min: 0,
  age_max: 0,
  gender: '' as '' | 'm' | 'f',
  bday: '' as '' | 'today' | 'month',
  online: false,
};

export type PeopleFilter = typeof filter;

/** How many of the things in the sheet are set. */
export const activeCount = ({ city, age_min, age_max, gender }: PeopleFilter): number =>
  [city, age_min || age_max, gender].filter(Boolean).length;

export const isPlain = (filter: PeopleFilter): boolean => !filter.q && !activeCount(filter) && !filter.bday && !filter.online;

/** "25–34", and "…" in place of a bound that isn't set. */
export const ages = ({ age_min, age_max }: Pick<PeopleFilter, 'age_min' | 'age_max'>): string => `${age_min || '…'}–${age_max || '…'}`;

/** As the service wants it, every field named. */
export function queryOf({ q, city, gender, age_min, age_max, bday, online }: PeopleFilter): string {
  const fields = { q, city, gender, age_min: age_min || '', age_max: age_max || '', bday, online: online ? '1' : '' };
  return String(new URLSearchParams(Object.entries(fields).map(([name, value]) => [name, String(value)])));
}

/** Ages as they were typed: what is no number counts as not set, and the lower one comes first. */
export function typedAges(from: string, to: string): Pick<PeopleFilter, 'age_min' | 'age_max'> {
  const [first, second] = [from, to].map((text) => Math.max(0, Number.parseInt(text, 10) || 0));
  return first && second && first > second ? { age_min: second, age_max: first } : { age_min: first, age_max: second };
}

/** Some of those found, under a title of their own. */
export interface Found {
  title: string;
  people: PersonResult[];
}
