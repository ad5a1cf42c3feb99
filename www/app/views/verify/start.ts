/*
 * Loads the code that tells the verdict only when a verification notice arrives.
 */
import { bus } from '#core/bus';

bus.on('ws:notify', (notice) => {
  if (notice.kind === 'verify') void import('./news').then(({ tellVerdict }) => tellVerdict(notice));
});
