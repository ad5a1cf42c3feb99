import type { Duty } from '#common/duties';
import type { StaffCounts, StaffNews } from '#common/records/admin';
import type { IconName } from '#kit/icons';

/** In the order in which they stand. */
export const GROUPS = ['Главное', 'Модерация', 'Деньги', 'Контент', 'Система'] as const;

/** A tab of the panel, as its module in `tabs/` gives it by default. Nothing else has to know of it. */
export interface StaffTab {
  /** By this others open it: `show('wd')`. */
  key: string;
  title: string;
  icon: IconName;
  /** Beneath the title. */
  sub?: string;
  /** Where its button stands. A tab without one is only opened by others. */
  place?: [group: (typeof GROUPS)[number], at: number];
  /** Who sees it: those who look after this. */
  duty: Duty;
  /** What waits there, by its name in the counts. */
  waits?: keyof StaffCounts;
  /** The news that it shows. */
  news?: StaffNews | 'all';
  /** Fills the box, and may take its time. */
  draw(box: HTMLElement, tab: Tab): unknown;
}

/** What a tab gets to know of the panel around it. */
export interface Tab {
  /** Fires when another one takes its place, and when the panel closes. Whatever the tab starts takes it. */
  signal: AbortSignal;
  /** Leaves for another tab, or draws this one anew. */
  show(key: string): void;
  /** Puts numbers of what waits beside the names of the tabs. What the counts don't name keeps its number. */
  setCounts(counts?: StaffCounts | null): void;
  /** What to do when something has come for this tab or may have been missed: chip, ticks and scrolling stay as they are. */
  onNews(reload: () => unknown): void;
}
