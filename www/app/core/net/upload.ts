import type { UploadResult } from '#common/types';
import { ApiError, NO_CONNECTION, parseJson, pauseFor } from '../api';
import { debounce, sleep } from '../async';
import { withoutNotes } from '../cameranotes';
import { SERVER } from './servers';
import { token } from './session';

/** An upload without any progress for this time (ms) is given up. Even the slowest connection sends something in it. */
const MOVES_WITHIN = 120_000;

const TOO_LARGE = 'Файл слишком большой для этого сервера';

export type UploadProgress = (fraction: number, loaded: number, total: number) => void;

/** Uploads a file unchanged. Nothing is repeated after a failure: the caller decides. */
export const uploadAsIs = (file: Blob, name = 'file', onProgress?: UploadProgress, signal?: AbortSignal): Promise<UploadResult> =>
  sendBytes(`/api/upload?name=${encodeURIComponent(name)}`, file, onProgress, signal);

/** Uploads a file for others to see, without the place and time that a camera has noted in it. */
export const upload: typeof uploadAsIs = async (file, ...how) => uploadAsIs(await withoutNotes(file), ...how);

/** Sends a file's bytes, and waits where the service takes no more for a while. */
export async function sendBytes<T extends object>(path: string, file: Blob, onProgress?: UploadProgress, signal?: AbortSignal): Promise<T> {
  for (;;) {
    try {
      return await sendOnce(path, file, onProgress, signal);
    } catch (error) {
      const pause = error instanceof ApiError ? pauseFor(error.data) : 0;
      if (!pause) throw error;
      await sleep(pause);
    }
  }
}

function sendOnce<T extends object>(path: string, file: Blob, onProgress?: UploadProgress, signal?: AbortSignal): Promise<T> {
  return new Promise((resolve, reject) => {
    const canceled = () => reject(new ApiError('Отправка отменена', 0, null, true));
    if (signal?.aborted) return canceled();
    const request = new XMLHttpRequest();
    request.open('PUT', SERVER + path);
    if (token) request.setRequestHeader('Authorization', `Bearer ${token}`);
    request.setRequestHeader('Content-Type', file.type || 'application/octet-stream');
    // On a dead connection, the browser would wait for a quarter of an hour.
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
      // A proxy before the service has its own bound, and no words for people.
      else reject(new ApiError(data?.error ?? (request.status === 413 ? TOO_LARGE : 'Ошибка загрузки'), request.status, data));
    };
    request.onerror = () => reject(new ApiError(NO_CONNECTION));
    // `abort` also comes when the page is reloaded, without the user having cancelled anything.
    request.onabort = () => signal?.aborted && canceled();
    signal?.addEventListener('abort', () => request.abort(), { once: true });
    giveUp();
    request.send(file);
  });
}
