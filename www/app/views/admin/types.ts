/*
 * Adds `admin:counts`, which carries a `StaffCounts`, to the app's typed events.
 */
import type { StaffCounts } from '#common/records/admin';
import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    'admin:counts': StaffCounts;
  }
}
