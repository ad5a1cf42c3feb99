import type { ChatRow, Data, MessageRow } from './data';
import type { Routes } from './http';
import type { Realtime } from './realtime';

export type Reader = (chat: ChatRow, message: MessageRow) => void;

/** What every area works with. Each area is a file with a function that takes this and adds its requests. */
export interface Service {
  data: Data;
  realtime: Realtime;
  routes: Routes;
  /** The console. Codes that would be mailed are printed there. */
  log: (text: string) => void;
  /** Where the data and the uploaded files lie. */
  folder: string;
  /** Runs something later, unless the service ends before. */
  after: (ms: number, run: () => void) => void;
  /** Told of every message that is posted. */
  readers: Reader[];
}
