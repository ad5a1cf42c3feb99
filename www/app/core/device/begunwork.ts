import { bus } from '../bus';
import { ls } from '../ls';
import { untilLoaded } from '../net/untilanswered';

/**
 * At the start, goes on with files that an earlier visit held (`holdBegun`) under names beginning with `start`. `load` brings the module
 * that does it.
 */
export function goOnWith(start: string, load: () => Promise<() => unknown>): void {
  bus.on('start:online', () => {
    if (ls.keys('begun_').some((key) => key.includes(`_${start} `))) void untilLoaded(load).then((run) => run());
  });
}
