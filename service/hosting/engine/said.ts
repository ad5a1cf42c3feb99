import type { Ask, FromBot, Kept, LogLine, Request } from './talk';

/**
 * Checks the messages from a bot's process. A script may have taken it over, so each message is rebuilt from the known fields with
 * limited lengths: in the process, and again in the service.
 */

/** The longest line in a log, and the longest error. */
export const LONGEST_TEXT = 4000;
/** The longest request or answer, as JSON. */
export const LONGEST_SAID = 1 << 20;
/** The longest line between the processes: a whole storage with its notes, if all characters are escaped. */
export const LONGEST_LINE = 12 << 20;
/** The longest web address or name of a method. */
const LONGEST_NAME = 8000;
const MOST_LINES = 100;
const MOST_HEADERS = 100;
/** The longest key or value in a note about an update. */
export const LONGEST_NOTED = 200;

type Fields = Record<string, unknown>;
type Makers = { [T in FromBot['t']]: (said: Fields) => Omit<Extract<FromBot, { t: T }>, 't'> };

const fieldsOf = (value: unknown): Fields => (value && typeof value === 'object' ? (value as Fields) : {});
const numberFrom = (value: unknown): number => (typeof value === 'number' ? value : 0);
export const clip = (value: unknown, longest = LONGEST_TEXT): string => {
  const text = typeof value === 'string' ? value : '';
  return text.length > longest ? `${text.slice(0, longest)}…` : text;
};

function requestFrom(value: unknown): Request {
  const { method, headers, body } = fieldsOf(value);
  const named = Object.entries(fieldsOf(headers)).slice(0, MOST_HEADERS);
  return {
    method: clip(method, 20) || 'GET',
    headers: Object.fromEntries(named.map(([name, text]) => [name, typeof text === 'number' ? String(text) : clip(text, LONGEST_NAME)])),
    body: typeof body === 'string' ? body : undefined,
  };
}

const lineFrom = (value: unknown): LogLine => {
  const { level, text, t } = fieldsOf(value);
  return { level: level === 'warn' || level === 'error' ? level : 'info', text: clip(text), t: numberFrom(t) || Date.now() };
};

function doneFrom(value: unknown): Kept['done'][number] {
  const { update, of, name, was } = fieldsOf(value);
  const before = fieldsOf(was).value;
  return {
    update: numberFrom(update),
    of: of === 'file' ? of : 'key',
    name: clip(name, LONGEST_NOTED),
    was: was ? { value: typeof before === 'string' ? clip(before, LONGEST_NOTED) : null } : undefined,
  };
}

const listFrom = <T>(value: unknown, make: (one: unknown) => T): T[] => (Array.isArray(value) ? value.map(make) : []);

function partFrom(value: unknown): Ask['of'] {
  const { update, name } = fieldsOf(value);
  return update ? { update: numberFrom(update), name: clip(name, LONGEST_NAME) } : undefined;
}

const MAKERS: Makers = {
  ask: ({ id, kind, name, params, of }) => ({
    id: numberFrom(id),
    name: clip(name, LONGEST_NAME),
    of: partFrom(of),
    ...(kind === 'fetch' ? { kind, params: requestFrom(params) } : { kind: 'api', params: fieldsOf(params) }),
  }),
  answer: ({ id, result, error }) => ({ id: numberFrom(id), result, error: error === undefined ? undefined : clip(error) }),
  at: ({ id }) => ({ id: numberFrom(id) }),
  started: () => ({}),
  failed: ({ error, final }) => ({ error: clip(error), final: final === true }),
  log: ({ lines }) => ({ lines: Array.isArray(lines) ? lines.slice(0, MOST_LINES).map(lineFrom) : [] }),
  kept: ({ changes, done, heard }) => ({
    changes: Object.fromEntries(Object.entries(fieldsOf(changes)).map(([key, value]) => [key, typeof value === 'string' ? value : null])),
    done: listFrom(done, doneFrom),
    heard: listFrom(heard, numberFrom),
  }),
  pong: ({ memory }) => ({ memory: numberFrom(memory) }),
};

/** Rebuilds a message. Undefined if it isn't one. */
export function saidBy(said: unknown): FromBot | undefined {
  const { t, ...fields } = fieldsOf(said);
  return typeof t === 'string' && Object.hasOwn(MAKERS, t) ? ({ t, ...MAKERS[t as FromBot['t']](fields) } as FromBot) : undefined;
}
