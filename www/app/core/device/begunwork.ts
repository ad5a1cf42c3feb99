import { bus } from '../bus';
import { ls } from '../ls';
import { untilLoaded } from '../net/untilanswered';

/**
 * At a start, goes on with what lies on the device because an earlier visit had no time for it: files that were held under names
 * which begin so (`holdBegun`). `load` brings the part that does it.
 */
export function goOnWith(start: string, load: () => Promise<() => unknown>): void {
  bus.on('start:online', () => {
    if (ls.keys('begun_').some((key) => key.includes(`_${start} `))) void untilLoaded(load).then((run) => run());
  });
}
