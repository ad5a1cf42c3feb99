/*
 * When the page starts online, loads the code that reopens a document, provided that a key in the
 * storage names one.
 */
import { bus } from '#core/bus';
import { ls } from '#core/ls';
import { untilLoaded } from '#core/net/untilanswered';

bus.on('start:online', () => {
  const waits = ls.keys('begun_').some((key) => key.includes('_document '));
  if (waits) void untilLoaded(() => import('./reopen')).then(({ goBackToDocument }) => goBackToDocument());
});
