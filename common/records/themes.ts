import type { User } from '../types';

export interface ThemeData {
  base?: 'dark' | 'light';
  accent?: string;
  accent2?: string;
  bg?: string;
  bg2?: string;
  card?: string;
  elev?: string;
  text?: string;
  text2?: string;
  bubble_in?: string;
  bubble_in_text?: string;
  bubble_out_text?: string;
  radius?: number;
  wallpaper?: string;
  name?: string;
}

/** A theme on the service. */
export interface ThemeRecord {
  id: number;
  /** Its name in links: 4 to 24 letters, digits, `_` and `-`. */
  slug: string;
  name: string;
  data: ThemeData;
  author?: User;
  /** How many people have installed it. */
  installs: number;
  /** Whether the catalogue lists it. */
  public: boolean;
  /** Whether the reader made it. */
  mine: boolean;
  link: string;
}
