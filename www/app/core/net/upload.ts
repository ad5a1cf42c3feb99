import type { UploadResult } from '#common/types';
import { ApiError, NO_CONNECTION, parseJson } from '../api';
import { debounce } from '../async';
import { withoutNotes } from '../cameranotes';
import { SERVER } from './servers';
import { token } from './session';

/** An upload that hasn't moved for so many ms is given up. Even the slowest line sends some more of a file within that time. */
const MOVES_WITHIN = 120_000;

export type UploadProgress = (fraction: number, loaded: number, total: number) => void;

/** Sends a file as it is. No fail-over and no retry: the caller decides what a failure means. */
export const uploadAsIs = (file: Blob, name = 'file', onProgress?: UploadProgress, signal?: AbortSignal): Promise<UploadResult> =>
  sendBytes(`/api/upload?name=${encodeURIComponent(name)}`, file, onProgress, signal);

/** The same for what people see in place: a picture or film doesn't tell them where it was taken. */
export const upload: typeof uploadAsIs = async (file, ...how) => uploadAsIs(await withoutNotes(file), ...how);

/** Sends a file to another address. */
export function sendBytes<T extends object>(path: string, file: Blob, onProgress?: UploadProgress, signal?: AbortSignal): Promise<T> {
  return new Promise((resolve, reject) => {
    const canceled = () => reject(new ApiError('Отправка отменена', 0, null, true));
    if (signal?.aborted) return canceled();
    const request = new XMLHttpRequest();
    request.open('PUT', SERVER + path);
    if (token) request.setRequestHeader('Authorization', `Bearer ${token}`);
    request.setRequestHeader('Content-Type', file.type || 'application/octet-stream');
    // A connection that died without a word would keep the file waiting for a quarter of an hour.
    const giveUp = debounce(MOVES_WITHIN, () => {
      reject(new ApiError(NO_CONNECTION));
      request.abort();
    });
    request.upload.onloadend = giveUp;
    request.onloadend = giveUp.cancel;
    request.upload.onprogress = (event) => {
      giveUp();
      if (event.lengthComputable) onProgress?.(event.loaded / event.total, event.loaded, event.total);
    };
    request.onload = () => {
      const data = parseJson(request.responseText) as (T & { error?: string }) | null;
      if (request.status >= 200 && request.status < 300 && data) resolve(data);
      else reject(new ApiError(data?.error ?? 'Ошибка загрузки', request.status));
    };
    request.onerror = () => reject(new ApiError(NO_CONNECTION));
    // A page that is loaded anew breaks its requests off as well, and nobody has cancelled anything.
    request.onabort = () => signal?.aborted && canceled();
    signal?.addEventListener('abort', () => request.abort(), { once: true });
    giveUp();
    request.send(file);
  });
}
