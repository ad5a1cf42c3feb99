import type {} from '../types';

export type HostStatus = 'running' | 'starting' | 'stopped' | 'error';

/** One line of a hosted bot's log. */
export interface HostLogEntry {
  level?: 'info' | 'warn' | 'error';
  text: string;
  /** When it was written. */
  t?: number;
}

export interface ProjectTemplate {
  title: string;
  desc: string;
  /** The paths that it writes. One of them is `main.js`. */
  files: string[];
}

/** What the service tells of a bot whose code it runs. */
export interface BotHostInfo {
  status: HostStatus;
  /** Why it stands still. */
  error: string;
  /** The oldest line first. */
  logs: HostLogEntry[];
  /** False while the service runs no bots at all. */
  hosting: boolean;
  /** The file that a start runs. */
  entry: string;
  stats: { uptime: number; mem: number; updates: number; http: number } | null;
  mem_limit: number;
  /** Bytes of the project, and how many it may have. */
  usage: number;
  quota: number;
  /** Its requests go nowhere at all, or through the service. */
  isolated_net: boolean;
  deployed_at: number | null;
  /** Ends in a slash. */
  site_url: string;
  site: boolean;
  autorestart: boolean;
  /** Names only: the values never come back. */
  env_keys: string[];
  templates: Record<string, ProjectTemplate>;
  /** The script of a bot that is a single file, and a sample for it. */
  code: string;
  /** Of that script: a save names the one that it began from. */
  version: string;
  template: string;
}

/** Relative to the project's root, without a slash before it. */
export interface ProjectFile {
  path: string;
  dir: boolean;
}

export interface ProjectListing {
  /** Each folder stands before what is in it. */
  files: ProjectFile[];
  entry: string;
  usage: number;
  quota: number;
}

/** A file as text, or only its size when it is something else. */
export interface FileAnswer {
  text?: string;
  /** Names this content; a save tells from which one it began. */
  version?: string;
  binary?: boolean;
  size?: number;
}

/** What a line of the terminal gives. */
export interface TermAnswer {
  out?: string;
  /** What came out tells what went wrong. */
  error?: boolean;
  /** Where the next line is run. */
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
