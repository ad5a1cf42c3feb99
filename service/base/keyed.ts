import * as check from './check';
import type { Database } from './database';
import type { OwnCall } from './routes';

/** A request that was carried out, with its key. */
interface KeyedRow {
  user_id: number;
  key: string;
  path: string;
  /** What the handler returned, as JSON. */
  made?: string;
  at: number;
}

declare module './database' {
  interface Tables {
    keyed: KeyedRow;
  }
}

/** Keys are forgotten after so many ms: no page repeats a request that late. */
const KEPT = 30 * 86_400_000;

/** Stored in place of a result for a request that must never run. */
const NEVER = JSON.stringify({ never: true });

/**
 * Carries out a request once for each `key`: when a connection breaks, the client or the browser sends the same request again. The
 * handler's first result is stored, and `show` makes each answer from it. With `late`, the client only asks what became of the
 * request: if it hasn't arrived by then, it never takes effect.
 */
export const onlyOnce =
  <Call extends OwnCall, Made>(db: Database, run: (call: Call) => Made, show: (made: Made, call: Call) => unknown) =>
  (call: Call): unknown => {
    const key = check.text(call.body.key, 'Ключ', 60);
    if (!key) return show(run(call), call);
    const answer = (made?: string) => (made === NEVER ? JSON.parse(made) : show(made && JSON.parse(made), call));
    const [asked] = (call.request.url ?? '').split('?');
    const before = db.get('keyed', call.me.id, key, asked);
    if (before) return answer(before.made);
    const made = call.body.late ? NEVER : JSON.stringify(run(call));
    const at = Date.now();
    db.add('keyed', { user_id: call.me.id, key, path: asked, made, at });
    db.run`DELETE FROM keyed WHERE at < ${at - KEPT}`;
    return answer(made);
  };
