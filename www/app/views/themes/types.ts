import type { ThemeData } from '#core/settings';
import type { User } from '#core/types';

export type { ThemeData };

/** A theme that the service keeps. */
export interface ThemeRecord {
  id: number;
  /** Its public name: 4 to 24 letters, digits, `_` and `-`. */
  slug: string;
  name: string;
  data: ThemeData;
  author?: User;
  /** How many people have put it on. */
  installs: number;
  /** Whether the catalogue lists it. */
  public: boolean;
  /** Whether the reader made it. */
  mine: boolean;
  link: string;
}
