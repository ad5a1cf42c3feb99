import { requestKey } from '../api';

/**
 * Sends what must not happen twice. After an error, another try with the same content uses the same key, and the service
 * accepts each key once: without an answer, nobody knows whether the first request has arrived.
 *
 *     const resend = resender();
 *     await resend([id, text], (key) => api.post(`/api/messages/${id}/repost`, { text, key }));
 */
export function resender(): <T>(what: unknown, send: (key: string) => Promise<T>) => Promise<T> {
  const failed = new Map<string, string>();
  return async (what, send) => {
    const named = JSON.stringify(what);
    const key = failed.get(named) ?? requestKey();
    // The same content sent again after a success is a new message, so only a failed try keeps its key.
    failed.delete(named);
    try {
      return await send(key);
    } catch (error) {
      failed.set(named, key);
      throw error;
    }
  };
}
