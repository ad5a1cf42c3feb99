import { isUnanswered, requestKey } from './api';

/**
 * A way to send texts that come back to their writer when no answer comes. Whoever then sends the same one again sends it
 * under the same key, and the service takes a key once.
 */
export function resender(): <T>(text: string, send: (key: string) => Promise<T>) => Promise<T> {
  const lost = new Map<string, string>();
  return async (text, send) => {
    const key = lost.get(text) ?? requestKey();
    // The same words once more, while the first are on their way, are meant so.
    lost.delete(text);
    try {
      return await send(key);
    } catch (error) {
      if (isUnanswered(error)) lost.set(text, key);
      throw error;
    }
  };
}
