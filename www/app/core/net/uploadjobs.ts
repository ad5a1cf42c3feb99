import { fsize } from '#common/format';
import { bus } from '../bus';
import { native } from '../platform';
import { holdingServer } from './servers';

/** A running upload. `temp` is the id of the pending message. */
export interface UploadJob {
  temp: number;
  chatId: number;
  name: string;
  /** In bytes, 0 when unknown. */
  total: number;
  loaded: number;
  /** From 0 to 1. */
  p: number;
  ctrl: AbortController;
  started: number;
  /** Shown only in its own conversation. */
  secret: boolean;
  /** The device has a copy of the files, so the upload goes on after a reload. */
  kept?: boolean;
}

export const uploadJobs = new Map<number, UploadJob>();

function changed(): void {
  if (uploadJobs.size) holdingServer.add('uploads');
  else holdingServer.delete('uploads');
  native('setUploading', uploadJobs.size > 0);
  bus.emit('uploads:changed');
}

/** Registers an upload. The sender passes on the signal of the returned controller. */
export function trackUpload(chatId: number, temp: number, name: string, total = 0, secret = false): AbortController {
  const ctrl = new AbortController();
  uploadJobs.set(temp, { temp, chatId, name, total, loaded: 0, p: 0, ctrl, started: Date.now(), secret });
  changed();
  return ctrl;
}

export function noteKept(temp: number): void {
  const job = uploadJobs.get(temp);
  if (!job) return;
  job.kept = true;
  changed();
}

export function noteProgress(temp: number, p: number, loaded?: number, total?: number): void {
  const job = uploadJobs.get(temp);
  if (!job) return;
  job.p = Math.min(1, Math.max(0, p));
  if (loaded !== undefined) job.loaded = loaded;
  if (total) job.total = total;
  bus.emit('upload:progress', job);
}

/** Removes an upload, whether it was finished or not. */
export function endUpload(temp: number): void {
  if (uploadJobs.delete(temp)) changed();
}

export const cancelUpload = (temp: number | string): void => uploadJobs.get(Number(temp))?.ctrl.abort();

bus.on('page:end', () => {
  for (const temp of uploadJobs.keys()) {
    cancelUpload(temp);
    // An upload that can't be cancelled any more would make the browser ask whether to leave the page.
    endUpload(temp);
  }
});

export const percent = (fraction: number): string => `${Math.min(99, Math.round(fraction * 100))}%`;

export function uploadLabel(job: UploadJob): string {
  const bytes = job.total ? `${fsize(job.loaded || job.p * job.total)} из ${fsize(job.total)} · ` : '';
  return bytes + percent(job.p);
}
