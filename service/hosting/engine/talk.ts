import type { Done } from '../../bots/updates';
import type { Visitor } from '../../webapps/launch';
import type { Wording } from './words';

/** What the service and the process of a bot tell each other. The script in it sees some of it too, always as JSON text. */

export interface LogLine {
  level: 'info' | 'warn' | 'error';
  text: string;
  t: number;
}

/** What can change while a script runs. */
export interface Limits {
  /** Bytes for the files of the project. */
  quota: number;
  /** Per cent of a processor. */
  share: number;
}

export interface Start extends Limits {
  t: 'start';
  /** Where the project lies. */
  folder: string;
  /** The file that runs first. */
  entry: string;
  env: Record<string, string>;
  /** The bot's storage: values as JSON by their keys. */
  storage: Record<string, string>;
  siteUrl: string;
  /** Bytes for the script with all that it makes. */
  memory: number;
}

/** Something for the script to deal with: it replies under the same number. */
export interface Call {
  t: 'call';
  id: number;
  kind: 'update' | 'http' | 'js';
  data: unknown;
  /** What the last process has done about an update. */
  done?: Done[];
}

/** Changes in the storage, and whatever counts together with them. */
export interface Kept {
  /** Null for what is gone. */
  changes: Record<string, string | null>;
  /** What came of updates that the script isn't through with. */
  done: (Done & { update: number })[];
  /** The updates that it is through with: it needn't hear them again. */
  heard: number[];
}

/** How something ended that one side had asked of the other. */
export interface Answer {
  t: 'answer';
  id: number;
  result?: unknown;
  error?: string;
}

export type ToBot =
  | Start
  | ({ t: 'limits' } & Limits)
  | Call
  | Answer
  | { t: 'ping' }
  /** It finishes what it has begun, for so many ms at most, hands over what it keeps, and ends. */
  | { t: 'leave'; patience: number };

/** A request into the web, beside its address. */
export interface Request {
  method: string;
  headers: Record<string, string>;
  body?: string;
}

/** What a script asks of the service: a method of the bots' interface, or something from the web. */
export type Ask = { t: 'ask'; id: number; name: string; of?: { update: number; name: string } } & (
  | { kind: 'api'; params: Record<string, unknown> }
  | { kind: 'fetch'; params: Request }
);

export type FromBot =
  | Ask
  | Answer
  | { t: 'started' }
  /** The update that the script deals with from now on; 0 when it is something else. */
  | { t: 'at'; id: number }
  /** It can't go on: the process ends. `final` when another start would end the same way. */
  | { t: 'failed'; error: string; final: boolean }
  | { t: 'log'; lines: LogLine[] }
  | ({ t: 'kept' } & Kept)
  | { t: 'pong'; memory: number };

/** What a script says through its one door. It gets a `Reply` at once. */
export type FromScript =
  | { t: 'ask'; id: number; kind: Ask['kind']; name: string; params: unknown }
  | Answer
  /** The handlers of an update are through. */
  | { t: 'done'; id: number }
  /** Nobody listens to an update. The reply tells whether it comes again, as somebody may when the first file has run. */
  | { t: 'later'; id: number }
  | { t: 'loaded' }
  | { t: 'log'; level: LogLine['level']; text: string }
  /** Null takes it out. The reply tells whether this was kept before. */
  | { t: 'keep'; key: string; value: string | null }
  | ({ t: 'words' } & Wording)
  | { t: 'uuid' }
  /** Null stops it. */
  | { t: 'timer'; id: number; ms: number | null }
  | { t: 'read'; path: string }
  | { t: 'write'; path: string; text: string; append: boolean }
  /** Puts the function of a module into `loaded`. The first file may wait for things, as an async function does. */
  | { t: 'load'; path: string; first: boolean }
  /** The first file has thrown. */
  | { t: 'broken'; error: string };

export interface Reply {
  result?: unknown;
  error?: string;
}

export type ToScript = { past?: Record<string, string | null> } & (
  | Omit<Call, 'done'>
  | Answer
  | { t: 'timer'; id: number }
  | { t: 'again'; id: number }
  | ({ t: 'start' } & Pick<Start, 'entry' | 'env' | 'siteUrl' | 'storage'>)
);

/** A request to the interface of a bot's site. */
export interface Site {
  method: string;
  /** Under `api/`, without slashes around it. */
  path: string;
  query: Record<string, string>;
  body: unknown;
  /** Who opened the mini-app that asks, as far as the service can vouch for it. */
  user?: Visitor;
}
