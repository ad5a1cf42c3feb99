import type { MessagePort } from 'node:worker_threads';
import type { FromBot } from '../engine/talk';

/** What is asked of the thread that starts processes. */
export interface Errand {
  /** Takes what the process is to hear, and null to end it. Gives the news of it. */
  port: MessagePort;
  args: string[];
  cwd: string;
  /** What the process runs. */
  program: string;
  /** Whose bot it is: they share what they may say. */
  owner: number;
}

export type News = FromBot | { t: 'began'; pid: number } | { t: 'over'; complaint: string; signal: string | null };
