import { bus } from './bus';
import { fsize } from './format';
import { native } from './platform';

/** One running upload, named by the temporary id of the message that waits for it. */
export interface UploadJob {
  temp: number;
  chatId: number;
  name: string;
  /** Bytes; 0 when unknown. */
  total: number;
  loaded: number;
  /** The fraction done. */
  p: number;
  ctrl: AbortController;
  started: number;
}

export const jobs = new Map<number, UploadJob>();

function changed(): void {
  window.__vxqUploading = jobs.size > 0;
  native('setUploading', jobs.size > 0);
  bus.emit('uploads:changed');
}

/** Registers an upload; whoever sends the file passes on the signal of the returned controller. */
export function track(chatId: number, temp: number, name: string, total = 0): AbortController {
  const ctrl = new AbortController();
  jobs.set(temp, { temp, chatId, name, total, loaded: 0, p: 0, ctrl, started: Date.now() });
  changed();
  return ctrl;
}

export function progress(temp: number, p: number, loaded?: number, total?: number): void {
  const job = jobs.get(temp);
  if (!job) return;
  job.p = Math.min(1, Math.max(0, p));
  if (loaded !== undefined) job.loaded = loaded;
  if (total) job.total = total;
  bus.emit('upload:progress', job);
}

/** The upload is over, whatever its end. */
export function done(temp: number): void {
  if (jobs.delete(temp)) changed();
}

export const cancel = (temp: number | string): void => jobs.get(Number(temp))?.ctrl.abort();

export const percent = (fraction: number): string => `${Math.min(99, Math.round(fraction * 100))}%`;

export function label(job: UploadJob): string {
  const bytes = job.total ? `${fsize(job.loaded || job.p * job.total)} из ${fsize(job.total)} · ` : '';
  return bytes + percent(job.p);
}
