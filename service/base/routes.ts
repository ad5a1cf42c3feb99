import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Caller } from './callers';
import { onlyWaiting } from './context';
import type { Database } from './database';
import type { Person, Session } from './guests';
import { onlyOnce } from './keyed';
import { refuse } from './refusal';

/** The names of a path's parts: `/api/chats/:id/join` has `id`. */
type Names<Path extends string> = Path extends `${string}:${infer Name}/${infer Rest}`
  ? Name | Names<`/${Rest}`>
  : Path extends `${string}:${infer Name}`
    ? Name
    : never;
/** `:id` and whatever ends in `_id` is a number, every other part a text. */
export type Parts<Path extends string> = { [N in Names<Path>]: N extends 'id' | `${string}_id` ? number : string };

export type Body = Record<string, unknown>;

export interface Call extends Caller {
  request: IncomingMessage;
  response: ServerResponse;
  query: URLSearchParams;
  /** As it came: `check` tells what its fields are. */
  body: Body;
  /** Who asks, as far as the token tells. */
  session?: Session;
  me?: Person;
}

export interface OwnCall extends Call {
  me: Person;
  session: Session;
}

/** What a step that waits has besides. */
export interface Waiting {
  /** Looks at the beginning of the second step whether something still holds, and refuses if it doesn't. */
  still: (test: (me: Person) => unknown) => void;
  /** Takes back what isn't part of the data, as a file, when the request is refused after all. */
  undo: (run: () => unknown) => void;
}

interface Options {
  /** Answers without a token too. */
  open?: boolean;
  /** Reads the body itself. */
  stream?: boolean;
  /** What comes first and takes its time. */
  wait?: (call: never) => Promise<unknown>;
}

export interface Route extends Options {
  method: string;
  path: string;
  pattern: RegExp;
  run?: (call: never, ready: never) => unknown;
}

/**
 * The requests that the service answers. A handler gives back what becomes the answer's JSON; nothing gives `{ ok: true }`.
 * It is one transaction: what it changes is kept before its answer and its frames go out, and a refusal undoes all of it.
 * A function that it gives back is called after that, and may wait: it sends a file, or sees what has come of a change.
 */
export class Routes {
  readonly all: Route[] = [];
  private now = new Map<string, (id: number) => number>();

  constructor(
    private db: Database,
    private site: string,
  ) {}

  /** Has the `id` of paths that begin so replaced by the number that counts now: devices may know an earlier one. */
  renumber(start: string, now: (id: number) => number): void {
    this.now.set(start, now);
  }

  on<Path extends string>(path: Path, run: (call: OwnCall & Parts<Path>) => unknown): void {
    this.add(path, run);
  }

  /**
   * For what must not happen twice. A request that comes again under the same `key` has no effect, and the answer of the
   * first time. Where that would be old by then, `show` makes each answer from what `run` gave, which is better a number
   * than a text that somebody may delete.
   */
  keyed<Path extends string, Made>(
    path: Path,
    run: (call: OwnCall & Parts<Path>) => Made,
    show: (made: Made, call: OwnCall & Parts<Path>) => unknown = (made) => made,
  ): void {
    this.add(path, onlyOnce(this.db, run, show));
  }

  /** For people who aren't signed in as well. */
  open<Path extends string>(path: Path, run: (call: Call & Parts<Path>) => unknown): void {
    this.add(path, run, { open: true });
  }

  /**
   * For what takes time: a file, a password, somebody else's answer. The first step waits, and can change nothing. The second is
   * a handler as any other: it is told who asks by then, and reads anew what the first one has relied on.
   */
  async<Path extends string, Ready>(
    path: Path,
    wait: (call: OwnCall & Waiting & Parts<Path>) => Promise<Ready>,
    run?: (call: OwnCall & Parts<Path>, ready: Ready) => unknown,
  ): void {
    this.add(path, run, { wait });
  }

  /** The same for what reads the body itself, in its first step. */
  stream<Path extends string, Ready>(
    path: Path,
    wait: (call: OwnCall & Waiting & Parts<Path>) => Promise<Ready>,
    run?: (call: OwnCall & Parts<Path>, ready: Ready) => unknown,
  ): void {
    this.add(path, run, { wait, stream: true });
  }

  openAsync<Path extends string, Ready>(
    path: Path,
    wait: (call: Call & Waiting & Parts<Path>) => Promise<Ready>,
    run?: (call: Call & Parts<Path>, ready: Ready) => unknown,
  ): void {
    this.add(path, run, { open: true, wait });
  }

  /** For others than people, who bring a proof of their own and a body of any kind. */
  openStream<Path extends string, Ready>(
    path: Path,
    wait: (call: Call & Waiting & Parts<Path>) => Promise<Ready>,
    run?: (call: Call & Parts<Path>, ready: Ready) => unknown,
  ): void {
    this.add(path, run, { open: true, wait, stream: true });
  }

  /** Takes the steps of a request, each when its sender's turn has come, and gives what becomes the answer. `call` tells who asks now. */
  async answer({ wait, run }: Route, call: () => Call, inTurn: <T>(work: () => T | Promise<T>) => Promise<T>): Promise<unknown> {
    const tests: ((me: Person) => unknown)[] = [];
    const undoing: (() => unknown)[] = [];
    const waiting: Waiting = { still: (test) => void tests.push(test), undo: (step) => void undoing.push(step) };
    try {
      let result: unknown;
      if (wait) result = await inTurn(() => onlyWaiting(() => wait({ ...call(), ...waiting } as never)));
      const change = () => {
        const now = call();
        for (const test of tests) test(now.me as Person);
        return run?.(now as never, result as never);
      };
      if (run) result = await inTurn(() => this.db.transaction(change));
      return typeof result === 'function' ? await onlyWaiting(result as () => unknown) : result;
    } catch (error) {
      for (const step of undoing) step();
      throw error;
    }
  }

  /** Does what a request would do, for a person without a device: a bot. Whether they may is checked as for everybody. */
  ask(me: Person, line: string, body: Body = {}): unknown {
    const [method, address] = line.split(' ');
    const { pathname, searchParams: query } = new URL(address, 'http://service');
    const { route, parts } = this.find(method, pathname) ?? refuse(404, 'Такой возможности здесь пока нет');
    const { run, wait } = route;
    if (!run || wait) throw new Error(`${line} takes its time: nobody can ask for it within a change`);
    const session: Session = { id: '', user_id: me.id, device: '', created_at: 0 };
    const from: Caller = { ip: '', site: this.site };
    return this.db.transaction(() =>
      run({ ...from, request: { url: address, headers: {} }, query, body, me, session, ...parts } as never, undefined as never),
    );
  }

  private add(line: string, run: Route['run'], options?: Partial<Route>): void {
    const [method, path] = line.split(' ');
    // A path that ends in a star has whatever follows there.
    const pattern = path.replace(/\*$/, '.*').replace(/:(\w+)/g, (_, name) => `(?<${name}>${isNumber(name) ? '\\d{1,15}' : '[^/]+'})`);
    const route = { method, path, pattern: new RegExp(`^${pattern}$`), run, ...options };
    // `/api/packs/mine` is no pack called "mine", whichever comes first.
    if (path.includes(':')) this.all.push(route);
    else this.all.unshift(route);
  }

  find(method: string, path: string): { route: Route; parts: Record<string, string | number> } | null {
    for (const route of this.all) {
      const found = route.method === method && route.pattern.exec(path);
      if (!found) continue;
      const named = Object.entries(found.groups ?? {}).map(([name, text]) => [name, isNumber(name) ? Number(text) : decode(text)]);
      const parts = Object.fromEntries(named);
      for (const [start, now] of this.now) if (parts.id && path.startsWith(start)) parts.id = now(parts.id);
      return { route, parts };
    }
    return null;
  }
}

const isNumber = (name: string): boolean => name === 'id' || name.endsWith('_id');

const decode = (text: string): string => {
  try {
    return decodeURIComponent(text);
  } catch {
    return refuse(400, 'Неверный адрес запроса');
  }
};
