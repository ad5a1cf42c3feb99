/*
 * Checks the service's answers about a bot's hosting and its project files before the studio uses
 * them. `hostInfo` and `listing` are built from smaller checks for a log line and a file, and fill
 * in values for fields that are missing.
 */
import type { BotHostInfo, HostLogEntry, ProjectFile, ProjectListing } from '#common/records/studio';
import { all, type Check, flag, list, number, object, record, text, time, word } from '#core/records';

const line = record<HostLogEntry>({ level: word, text, t: time }, ['text']);

/**
 * `hosting`, `stats` and `deployed_at` are given no default in the last argument, unlike the other
 * fields.
 */
export const hostInfo = record<BotHostInfo>(
  {
    status: word,
    error: text,
    logs: list(line),
    hosting: flag,
    entry: text,
    stats: object,
    deployed_at: time,
    mem_limit: number,
    usage: number,
    quota: number,
    site_url: text,
    env_keys: list(text),
    templates: object,
    code: text,
    version: text,
    template: text,
  },
  [],
  {
    status: 'stopped',
    error: '',
    logs: [],
    entry: '',
    mem_limit: 0,
    usage: 0,
    quota: 0,
    site_url: '',
    env_keys: [],
    templates: {},
    code: '',
    version: '',
    template: '',
  },
);

const file = record<ProjectFile>({ path: text, dir: flag }, ['path'], { dir: false });

/**
 * A value that isn't an object gives undefined. Otherwise a missing `entry` becomes an empty
 * string, and a missing `usage` or `quota` becomes 0.
 */
export const listing: Check<ProjectListing> = (value) => {
  const given = object<ProjectListing>(value);
  if (!given) return undefined;
  return {
    files: all(file)(given.files)!,
    entry: text(given.entry) ?? '',
    usage: number(given.usage) ?? 0,
    quota: number(given.quota) ?? 0,
  };
};
