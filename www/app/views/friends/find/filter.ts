import type { PersonResult } from '#common/types';

/** The search for people. It is kept until the page is closed. */
export const filter = {
  /** The text of the search field. */
  q: '',
  city: '',
  /** 0 stands for no limit. */
  age_min: 0,
  age_max: 0,
  gender: '' as '' | 'm' | 'f',
  bday: '' as '' | 'today' | 'month',
  online: false,
};

export type PeopleFilter = typeof filter;

/** The number of filters that are set in the sheet. */
export const activeCount = ({ city, age_min, age_max, gender }: PeopleFilter): number =>
  [city, age_min || age_max, gender].filter(Boolean).length;

export const isPlain = (filter: PeopleFilter): boolean => !filter.q && !activeCount(filter) && !filter.bday && !filter.online;

/** "25–34", with "…" for a missing limit. */
export const ages = ({ age_min, age_max }: Pick<PeopleFilter, 'age_min' | 'age_max'>): string => `${age_min || '…'}–${age_max || '…'}`;

/** The query string. The service expects every field. */
export function queryOf({ q, city, gender, age_min, age_max, bday, online }: PeopleFilter): string {
  const fields = { q, city, gender, age_min: age_min || '', age_max: age_max || '', bday, online: online ? '1' : '' };
  return String(new URLSearchParams(Object.entries(fields).map(([name, value]) => [name, String(value)])));
}

/** Ages from the text fields, the lower one first. Anything but a number counts as no limit. */
export function typedAges(from: string, to: string): Pick<PeopleFilter, 'age_min' | 'age_max'> {
  const [first, second] = [from, to].map((text) => Math.max(0, Number.parseInt(text, 10) || 0));
  return first && second && first > second ? { age_min: second, age_max: first } : { age_min: first, age_max: second };
}

/** A part of the results with its own title. */
export interface Found {
  title: string;
  people: PersonResult[];
}
