import type {} from '../types';

export type HostStatus = 'running' | 'starting' | 'stopped' | 'error';

/** A line in the log of a hosted bot. */
export interface HostLogEntry {
  level?: 'info' | 'warn' | 'error';
  text: string;
  /** When it was written. */
  t?: number;
}

export interface ProjectTemplate {
  title: string;
  desc: string;
  /** The paths of its files, `main.js` among them. */
  files: string[];
}

/** A hosted bot. */
export interface BotHostInfo {
  status: HostStatus;
  /** Why it stopped. */
  error: string;
  /** The oldest line first. */
  logs: HostLogEntry[];
  /** False while the service runs no bots at all. */
  hosting: boolean;
  /** The file that starts the bot. */
  entry: string;
  stats: { uptime: number; mem: number; updates: number; http: number } | null;
  mem_limit: number;
  /** The size of the project and its limit, in bytes. */
  usage: number;
  quota: number;
  /** The bot's process has no network. Requests go through the service, if at all. */
  isolated_net: boolean;
  deployed_at: number | null;
  /** Ends in a slash. */
  site_url: string;
  site: boolean;
  autorestart: boolean;
  /** The names only: values are never sent back. */
  env_keys: string[];
  templates: Record<string, ProjectTemplate>;
  /** The script of a bot with a single file, and a sample. */
  code: string;
  /** The version of `code`. A save names the version that it began from. */
  version: string;
  template: string;
}

/** A path relative to the project's root, without a slash at the beginning. */
export interface ProjectFile {
  path: string;
  dir: boolean;
}

export interface ProjectListing {
  /** Each folder stands before its content. */
  files: ProjectFile[];
  entry: string;
  usage: number;
  quota: number;
}

/** The text of a file, or the size of a binary one. */
export interface FileAnswer {
  text?: string;
  /** The version of this content. A save names the version that it began from. */
  version?: string;
  binary?: boolean;
  size?: number;
}

/** The answer to a command in the terminal. */
export interface TermAnswer {
  out?: string;
  /** `out` is an error message. */
  error?: boolean;
  /** The folder for the next command. */
  cwd?: string;
  clear?: boolean;
}

declare module '../types' {
  interface ServerFrames {
    'bothost:log': HostLogEntry & { bot_id: number };
    /** Another window has saved a file. */
    'bothost:file': { bot_id: number; path: string; version: string };
    'bothost:status': { bot_id: number; status: HostStatus; error: string };
  }
}
