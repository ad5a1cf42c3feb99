import { debounce, latest } from '#core/async';
import { bus } from '#core/bus';

/** Keeps an open editor up to date when others change the chat: `load` loads the record, `take` shows it. */
export function followChat<T>(id: number, load: () => Promise<T>, take: (record: T) => void, signal: AbortSignal): void {
  const begin = latest();
  const look = async () => {
    if (signal.aborted) return;
    const current = begin();
    const record = await load().catch(() => null);
    if (record && current() && !signal.aborted) take(record);
  };
  const soon = debounce(200, () => void look());
  bus.on('ws:chat', (chat) => chat.id === id && soon(), { signal });
  for (const event of ['ws:topics:changed', 'ws:server:events', 'ws:server:kept'] as const)
    bus.on(event, ({ chat_id }) => chat_id === id && soon(), { signal });
  bus.on('resync', soon, { signal });
}
