import * as check from '../base/check';
import type { OwnCall, Parts } from '../base/routes';
import type { Service } from '../base/service';

/**
 * A request that costs money. Its `key` names what was ordered: however often it arrives, it has one effect, and the answer
 * of the first time.
 */
export function pays<Path extends string>(
  { db, routes }: Service,
  path: Path,
  run: (call: OwnCall & Parts<Path>) => object | undefined,
): void {
  routes.on(path, (call) => {
    const key = check.text(call.body.key, 'Ключ', 60);
    if (!key) return run(call);
    const order = new URL(call.request.url ?? '', 'http://service').pathname;
    const before = db.get('payments', call.me.id, key, order);
    if (before) return before.answer;
    const answer = run(call) ?? { ok: true };
    db.add('payments', { user_id: call.me.id, key, path: order, answer });
    return answer;
  });
}
