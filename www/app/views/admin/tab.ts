import type { Duty } from '#common/duties';
import type { StaffCounts, StaffNews } from '#common/records/admin';
import type { IconName } from '#kit/icons';

/** The groups of the menu, in their order. */
export const GROUPS = ['Главное', 'Модерация', 'Деньги', 'Контент', 'Система'] as const;

/** A tab of the panel. Each module in `tabs/` exports one by default, and `panel.ts` finds it there. */
export interface StaffTab {
  /** Identifies the tab, as in `show('wd')`. */
  key: string;
  title: string;
  icon: IconName;
  /** The line below the title. */
  sub?: string;
  /** The place in the menu. Null for a tab that only opens from others. */
  place: [group: (typeof GROUPS)[number], at: number] | null;
  /** The duty that a role needs for this tab. The service decides for itself about each request (`service/duty/roles.ts`). */
  duty: Duty;
  /** The field of `StaffCounts` with the number of open requests. */
  waits?: keyof StaffCounts;
  /** The kind of news that reloads the tab. */
  news?: StaffNews | 'all';
  /** Fills the box. May be asynchronous. */
  draw(box: HTMLElement, tab: Tab): unknown;
}

/** What a tab can use of the panel around it. */
export interface Tab {
  /** Fires when another tab opens or the panel closes. Everything that the tab starts takes this signal. */
  signal: AbortSignal;
  /** Opens another tab, or draws this one again. */
  show(key: string): void;
  /** Updates the numbers beside the tabs. Missing fields keep their number. */
  setCounts(counts?: StaffCounts | null): void;
  /**
   * Sets the function that reloads the tab after news, or when news may have been lost. It must keep filters, selections
   * and the scroll position.
   */
  onNews(reload: () => unknown): void;
}
