import { ls } from '../ls';
import { untilLoaded } from '../net/untilanswered';

/** Whether an earlier visit has left files that wait to be sent (`holdBegun`). */
export const hasBegunWork = (): boolean => ls.keys('begun_').length > 0;

/**
 * Goes on with files that an earlier visit held under names beginning with `start`. `load` brings the module that does it. Called by the
 * `resume.ts` of each family, which load after the start.
 */
export function goOnWith(start: string, load: () => Promise<() => unknown>): void {
  if (ls.keys('begun_').some((key) => key.includes(`_${start} `))) void untilLoaded(load).then((run) => run());
}
