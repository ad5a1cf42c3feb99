import type { Events } from './events';

type Handler<E extends keyof Events> = (payload: Events[E]) => void;

type Args<E extends keyof Events> = undefined extends Events[E] ? [payload?: Events[E]] : [payload: Events[E]];

const handlers = new Map<string, Set<(payload: never) => void>>();

/** Named events, each with one payload: how the parts of the application talk. `events.ts` lists them. */
export const bus = {
  /** The returned function unsubscribes, and so does the signal. */
  on<E extends keyof Events>(event: E, handler: Handler<E>, { signal }: { signal?: AbortSignal } = {}): () => void {
    let set = handlers.get(event);
    if (!set) handlers.set(event, (set = new Set()));
    const off = () => {
      set.delete(handler);
      signal?.removeEventListener('abort', off);
    };
    if (signal?.aborted) return off;
    set.add(handler);
    signal?.addEventListener('abort', off);
    return off;
  },

  emit<E extends keyof Events>(event: E, ...[payload]: Args<E>): void {
    for (const handler of handlers.get(event) ?? []) {
      try {
        handler(payload as never);
      } catch (error) {
        console.error(`handler of "${event}" failed`, error);
      }
    }
  },
};
