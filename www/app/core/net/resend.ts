import { requestKey } from '../api';

/**
 * A way to send what must not happen twice. Whoever tries the same again after an error does so under the same key, and the
 * service takes each key once: nobody knows whether a request without an answer has arrived.
 *
 *     const resend = resender();
 *     await resend([id, text], (key) => api.post(`/api/messages/${id}/repost`, { text, key }));
 */
export function resender(): <T>(what: unknown, send: (key: string) => Promise<T>) => Promise<T> {
  const failed = new Map<string, string>();
  return async (what, send) => {
    const named = JSON.stringify(what);
    const key = failed.get(named) ?? requestKey();
    // From here on the same content is a new message: the key is kept only for a try after an error.
    failed.delete(named);
    try {
      return await send(key);
    } catch (error) {
      failed.set(named, key);
      throw error;
    }
  };
}
