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
/** `:id` and names that end in `_id` are numbers, all others texts. */
export type Parts<Path extends string> = { [N in Names<Path>]: N extends 'id' | `${string}_id` ? number : string };

export type Body = Record<string, unknown>;

export interface Call extends Caller {
  request: IncomingMessage;
  response: ServerResponse;
  query: URLSearchParams;
  /** Unchecked: use `check` for each field. */
  body: Body;
  /** Missing when the request has no valid token. */
  session?: Session;
  me?: Person;
}

export interface OwnCall extends Call {
  me: Person;
  session: Session;
}

/** Further tools of a waiting step. */
export interface Waiting {
  /** Repeats a test at the beginning of the second step. It refuses by throwing. */
  still: (test: (me: Person) => unknown) => void;
  /** Runs if the request is refused after all, as to delete a file: the database undoes only its own changes. */
  undo: (run: () => unknown) => void;
}

interface Options {
  /** Works without a token, too. */
  open?: boolean;
  /** The handler reads the body itself. */
  stream?: boolean;
  /** The waiting step, which runs first. */
  wait?: (call: never) => Promise<unknown>;
}

export interface Route extends Options {
  method: string;
  path: string;
  pattern: RegExp;
  run?: (call: never, ready: never) => unknown;
}

/**
 * The requests that the service answers. What a handler returns becomes the JSON of the answer, nothing becomes `{ ok: true }`. A
 * handler is one transaction: its changes are kept before the answer and the frames go out, and a refusal undoes them. If it
 * returns a function, that runs afterwards and may wait, as to send a file.
 */
export class Routes {
  readonly all: Route[] = [];
  private now = new Map<string, (id: number) => number>();

  constructor(
    private db: Database,
    private site: string,
    /** Refuses whoever may not send requests to this path at all. */
    private admit: (path: string, me?: Person) => void,
  ) {}

  /** Translates the `id` of paths that begin with `start`: devices may still know an earlier number. */
  renumber(start: string, now: (id: number) => number): void {
    this.now.set(start, now);
  }

  on<Path extends string>(path: Path, run: (call: OwnCall & Parts<Path>) => unknown): void {
    this.add(path, run);
  }

  /**
   * For requests that must not take effect twice, as a purchase: one that comes again with the same `key` gets the first result.
   * `show` makes the answer from what `run` returned. Let `run` return an id rather than a text that somebody may delete later.
   */
  keyed<Path extends string, Made>(
    path: Path,
    run: (call: OwnCall & Parts<Path>) => Made,
    show: (made: Made, call: OwnCall & Parts<Path>) => unknown = (made) => made,
  ): void {
    this.add(path, onlyOnce(this.db, run, show));
  }

  /** For requests that need no token. */
  open<Path extends string>(path: Path, run: (call: Call & Parts<Path>) => unknown): void {
    this.add(path, run, { open: true });
  }

  /**
   * For requests that have to wait, as for a file, a password check or another server. The first step waits and can't change data.
   * The second is a normal handler: it must read again what the first has relied on.
   */
  async<Path extends string, Ready>(
    path: Path,
    wait: (call: OwnCall & Waiting & Parts<Path>) => Promise<Ready>,
    run?: (call: OwnCall & Parts<Path>, ready: Ready) => unknown,
  ): void {
    this.add(path, run, { wait });
  }

  /** `async` for a first step that reads the body itself. */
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

  /** `stream` without a token: for other programs, which prove in their own way who they are. */
  openStream<Path extends string, Ready>(
    path: Path,
    wait: (call: Call & Waiting & Parts<Path>) => Promise<Ready>,
    run?: (call: Call & Parts<Path>, ready: Ready) => unknown,
  ): void {
    this.add(path, run, { open: true, wait, stream: true });
  }

  /** Runs the steps of a request, each when its sender's turn has come. `caller` looks the sender up anew for each step. */
  async answer({ path, wait, run }: Route, caller: () => Call, inTurn: <T>(work: () => T | Promise<T>) => Promise<T>): Promise<unknown> {
    const tests: ((me: Person) => unknown)[] = [];
    const undoing: (() => unknown)[] = [];
    const waiting: Waiting = { still: (test) => void tests.push(test), undo: (step) => void undoing.push(step) };
    const call = () => {
      const now = caller();
      this.admit(path, now.me);
      return now;
    };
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

  /** Carries out a request for a bot, which has no device. All rights are checked as usual. */
  ask(me: Person, line: string, body: Body = {}): unknown {
    const [method, address] = line.split(' ');
    const { pathname, searchParams: query } = new URL(address, 'http://service');
    const { route, parts } = this.find(method, pathname) ?? refuse(404, 'Такой возможности здесь пока нет');
    const { run, wait } = route;
    if (!run || wait) throw new Error(`${line} takes its time: nobody can ask for it within a change`);
    this.admit(route.path, me);
    const session: Session = { id: '', user_id: me.id, device: '', created_at: 0 };
    const from: Caller = { ip: '', site: this.site };
    return this.db.transaction(() =>
      run({ ...from, request: { url: address, headers: {} }, query, body, me, session, ...parts } as never, undefined as never),
    );
  }

  private add(line: string, run: Route['run'], options?: Partial<Route>): void {
    const [method, path] = line.split(' ');
    // A star at the end of a path stands for any rest.
    const pattern = path.replace(/\*$/, '.*').replace(/:(\w+)/g, (_, name) => `(?<${name}>${isNumber(name) ? '\\d{1,15}' : '[^/]+'})`);
    const route = { method, path, pattern: new RegExp(`^${pattern}$`), run, ...options };
    // Paths without parameters come first, or `/api/packs/mine` would look for a pack "mine".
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
