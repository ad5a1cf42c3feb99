import type { Done } from '../../bots/updates';
import type { Visitor } from '../../webapps/launch';
import type { Wording } from './words';

/** The messages between the service, the processes of bots, and their scripts. */

export interface LogLine {
  level: 'info' | 'warn' | 'error';
  text: string;
  t: number;
}

/** Limits that can change while a script runs. */
export interface Limits {
  /** Bytes for the project's files. */
  quota: number;
  /** Percent of a processor core. */
  share: number;
}

export interface Start extends Limits {
  t: 'start';
  /** The path of the project. */
  folder: string;
  /** The file that runs first. */
  entry: string;
  env: Record<string, string>;
  /** The bot's storage: JSON texts by key. */
  storage: Record<string, string>;
  siteUrl: string;
  /** Bytes of memory for the script. */
  memory: number;
}

/** Something that the script has to answer, with the same id. */
export interface Call {
  t: 'call';
  id: number;
  kind: 'update' | 'http' | 'js';
  data: unknown;
  /** What an earlier process has done for this update. */
  done?: Done[];
}

/** Changes of the storage, with the state of the updates that caused them. */
export interface Kept {
  /** Null deletes a key. */
  changes: Record<string, string | null>;
  /** What was done for updates that the script hasn't finished. */
  done: (Done & { update: number })[];
  /** Finished updates, which aren't repeated. */
  heard: number[];
}

/** The result or the error of a request. */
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
  /** Finish the work within so many ms, send what is to be stored, and end. */
  | { t: 'leave'; patience: number };

/** A web request, besides its address. */
export interface Request {
  method: string;
  headers: Record<string, string>;
  body?: string;
}

/** A script's request to the service: a method of the bot API, or a web request. */
export type Ask = { t: 'ask'; id: number; name: string; of?: { update: number; name: string } } & (
  | { kind: 'api'; params: Record<string, unknown> }
  | { kind: 'fetch'; params: Request }
);

export type FromBot =
  | Ask
  | Answer
  | { t: 'started' }
  /** The id of the update that the script is handling now, or 0. */
  | { t: 'at'; id: number }
  /** The process ends after an error. `final`: another start would end in the same way. */
  | { t: 'failed'; error: string; final: boolean }
  | { t: 'log'; lines: LogLine[] }
  | ({ t: 'kept' } & Kept)
  | { t: 'pong'; memory: number };

/** A message from the script. It gets a `Reply` at once. */
export type FromScript =
  | { t: 'ask'; id: number; kind: Ask['kind']; name: string; params: unknown }
  | Answer
  /** All handlers of an update have finished. */
  | { t: 'done'; id: number }
  /** No handler fits an update. The reply says whether it is repeated after the first file has finished. */
  | { t: 'later'; id: number }
  | { t: 'loaded' }
  | { t: 'log'; level: LogLine['level']; text: string }
  /** Null deletes the key. The reply says whether an earlier process had stored this already. */
  | { t: 'keep'; key: string; value: string | null }
  | ({ t: 'words' } & Wording)
  | { t: 'uuid' }
  /** Null stops the timer. */
  | { t: 'timer'; id: number; ms: number | null }
  | { t: 'read'; path: string }
  | { t: 'write'; path: string; text: string; append: boolean }
  /** Compiles a file and puts its function into the global `loaded`. The first file can use `await`. */
  | { t: 'load'; path: string; first: boolean }
  /** The first file has thrown an error. */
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

/** A request to the API of a bot's site. */
export interface Site {
  method: string;
  /** The path below `api/`, without slashes at its ends. */
  path: string;
  query: Record<string, string>;
  body: unknown;
  /** The person who has opened the mini-app, if the launch data are valid. */
  user?: Visitor;
}
