import type { MessagePort } from 'node:worker_threads';
import type { FromBot } from '../engine/talk';

/** The order to start a process. */
export interface Errand {
  /** Takes messages for the process, and null to end it. Sends the messages of the process. */
  port: MessagePort;
  args: string[];
  cwd: string;
  /** The program that runs in it. */
  program: string;
  /** The owner of the bot. All bots of an owner share a limit for messages. */
  owner: number;
}

export type News = FromBot | { t: 'began'; pid: number } | { t: 'over'; complaint: string; signal: string | null };
