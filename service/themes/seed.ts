/*
 * Fills the database with example themes and their installs. Each entry of a constant list keeps
 * its colours in one string, which `seedThemes` splits and matches by position with the field
 * names. It stores the result as a row of `themes`, then uses that row's id for the rows of
 * `theme_installs`. The users must exist before it runs, since authors are looked up and installs
 * go to people already in the table.
 */
import type { ThemeData } from '#common/records/themes';
import type { Seed } from '../base/seed';

/**
 * The order matters: the first colour of a theme goes to the first name here, and so on for all
 * 11. Moving a name repaints each theme below.
 */
const FIELDS = [
  'accent',
  'accent2',
  'bg',
  'bg2',
  'card',
  'elev',
  'text',
  'text2',
  'bubble_in',
  'bubble_in_text',
  'bubble_out_text',
] as const;

interface Made {
  slug: string;
  name: string;
  by: string;
  base: 'dark' | 'light';
  /** The colours, in the order of the theme's fields. */
  colours: string;
  /**
   * A function, because a picture has to be uploaded through the seed before its address is known.
   */
  wallpaper?: (seed: Seed) => string;
  radius?: number;
  /** How many people have installed it. */
  installs: number;
  /** In days. */
  age: number;
  alone?: boolean;
}

const THEMES: Made[] = [
  {
    slug: 'suzdal-evening',
    name: 'Вечер в Суздале',
    by: 'sonya',
    base: 'dark',
    installs: 11,
    age: 40,
    colours: 'ff7aa8 ffb36b 160d18 1e1221 251729 33213a fbeff6 c3a5bd 2d1c32 fbeff6 ffffff',
    wallpaper: () => 'grad:#1b0f24,#4a2038,165',
  },
  {
    slug: 'lake-fog',
    name: 'Туман над озером',
    by: 'anya',
    base: 'dark',
    installs: 8,
    age: 21,
    colours: '6fd0c0 9be7c4 0f1517 141c1f 1a2428 223036 eaf3f2 9fb4b3 1c282c eaf3f2 ffffff',
    wallpaper: (seed) => `custom:${seed.upload('messages/seed/fog.jpg', 'image/jpeg')}`,
  },
  {
    slug: 'april-1',
    name: 'Апрель',
    by: 'marina',
    base: 'light',
    installs: 9,
    age: 12,
    colours: '2f9e54 9ccc4f f2f7ee ffffff ffffff e5efde 17261b 566a59 ffffff 17261b 0d2414',
    wallpaper: () => 'grad:#dcefd0,#fbf2d2,160',
  },
  {
    slug: 'lighthouse',
    name: 'Маяк',
    by: 'kostya',
    base: 'dark',
    installs: 6,
    age: 9,
    colours: 'ffb454 ff8f5a 0a1218 0e1921 13212b 1b2d3a eef5f8 94adba 172733 eef5f8 ffffff',
    wallpaper: () => 'grad:#0b1a26,#12384a,200',
    radius: 10,
  },
  {
    slug: 'coffee-cream',
    name: 'Кофе со сливками',
    by: 'timur',
    base: 'light',
    installs: 7,
    age: 5,
    colours: 'a8622f d9a066 f6efe6 fffaf4 fffaf4 eee2d3 2c1d12 75604d fffaf4 2c1d12 ffffff',
    wallpaper: () => 'grad:#f3e4d0,#e9cfb4,150',
    radius: 22,
  },
  {
    slug: 'blueberry',
    name: 'Черника',
    by: 'lena',
    base: 'light',
    installs: 4,
    age: 2,
    colours: '5a55e0 a07bff f3f3fb ffffff ffffff e6e6f7 181830 5e5e80 ffffff 181830 15143a',
    wallpaper: () => 'grad:#e2e4ff,#f3e2fb,170',
  },
  {
    slug: 'polar-night',
    name: 'Полярная ночь',
    by: 'ilya',
    base: 'dark',
    installs: 3,
    age: 1,
    colours: '4fe0a8 6fb5ff 060a12 0a101c 101827 182335 eaf6ff 8fa6bf 131d2e eaf6ff ffffff',
    wallpaper: () => 'night',
  },
  {
    slug: 'plum-draft',
    name: 'Слива, проба',
    by: 'anya',
    base: 'dark',
    installs: 0,
    age: 1,
    alone: true,
    colours: 'c58bff ff9ad5 120e1a 181224 1f182e 2a213d f5f0fb b0a3c4 241c35 f5f0fb ffffff',
  },
];

export function seedThemes(seed: Seed): void {
  const { service, now } = seed;
  const { db } = service;
  const people = db.values<number>`SELECT id FROM users WHERE is_bot IS NOT TRUE ORDER BY id`;
  for (const { slug, name, by, base, colours, wallpaper, radius, installs, age, alone } of THEMES) {
    // For `lake-fog`, the first part `6fd0c0` becomes `accent: '#6fd0c0'`.
    const look = Object.fromEntries(colours.split(' ').map((hex, i) => [FIELDS[i], `#${hex}`]));
    // A missing radius or wallpaper adds no key at all. A radius of 0 would be left out too.
    const data: ThemeData = { base, ...look, ...(radius && { radius }), ...(wallpaper && { wallpaper: wallpaper(seed) }) };
    const created_at = now - age * 24 * 3_600_000;
    const { id } = db.add('themes', { slug, user_id: seed.user(by).id, name, data, listed: !alone, created_at });
    // The people with the lowest ids install each theme. If there are fewer people than
    // `installs`, the count is simply lower.
    for (const user_id of people.slice(0, installs)) db.add('theme_installs', { theme_id: id, user_id });
  }
}
