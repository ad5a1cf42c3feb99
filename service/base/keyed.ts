import * as check from './check';
import type { Database } from './database';
import type { OwnCall } from './routes';

/** A request that was carried out, by the key that it came with. */
interface KeyedRow {
  user_id: number;
  key: string;
  path: string;
  /** What its handler gave, as JSON. */
  made?: string;
  at: number;
}

declare module './database' {
  interface Tables {
    keyed: KeyedRow;
  }
}

/** For how many ms keys are kept. A page that repeats a request after so long doesn't exist. */
const KEPT = 30 * 86_400_000;

/** Stands in the place of what a handler gave when it never ran, and never will. */
const NEVER = JSON.stringify({ never: true });

/**
 * A request whose connection breaks is sent again, by its writer or by the browser itself, and the service can't know it
 * by its words: somebody may mean the same ones twice. So it has a `key`, and is carried out once for each. `show` makes
 * the answer from what the handler gave the first time. Who comes `late` only wants to know what became of it: what hasn't
 * arrived by then has no effect any more, even if it still comes.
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
