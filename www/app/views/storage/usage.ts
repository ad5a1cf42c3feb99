import { centries } from '#core/device/cache';

/** The storage that a chat's messages take. */
export interface ChatUsage {
  id: number;
  size: number;
  /** The number of messages. */
  count: number;
}

/** The storage on this device, in bytes. */
export interface Usage {
  /** Photos, videos and files. Only known in the phone's application: browsers hide the size of their cache. */
  web: number;
  emoji: number;
  msgs: number;
  other: number;
  total: number;
  /** Sorted by size, the largest first. */
  chats: ChatUsage[];
  /** Whether the phone's application keeps files that it can clear. */
  native: boolean;
}

type NativeCaches = Partial<Pick<Usage, 'web' | 'emoji' | 'other'>>;

function nativeCaches(): NativeCaches | null {
  try {
    return JSON.parse(window.QuorvexNative?.cacheInfo?.() ?? 'null') as NativeCaches | null;
  } catch {
    return null;
  }
}

/** `localStorage` uses two bytes for each character. */
function textStorage(): number {
  try {
    return Object.entries(localStorage).reduce((sum, [key, value]) => sum + 2 * (key.length + value.length), 0);
  } catch {
    return 0;
  }
}

async function ownFiles(): Promise<number> {
  const estimate = await navigator.storage?.estimate().catch(() => null);
  return estimate?.usage ?? 0;
}

/** The topics of a forum have separate entries, which are added up. */
function chatsOf(entries: Awaited<ReturnType<typeof centries>>): ChatUsage[] {
  const chats = new Map<number, ChatUsage>();
  for (const { key, size, count } of entries) {
    const id = Number(/^m_(\d+)(?:_t\d+)?$/.exec(key)?.[1]);
    if (!id) continue;
    const before = chats.get(id) ?? { id, size: 0, count: 0 };
    chats.set(id, { id, size: before.size + size, count: before.count + count });
  }
  return [...chats.values()].sort((a, b) => b.size - a.size);
}

export async function measure(): Promise<Usage> {
  const caches = nativeCaches();
  const entries = await centries();
  const msgs = entries.reduce((sum, { size }) => sum + size, 0);
  const { web = 0, emoji = 0, other: rest = 0 } = caches ?? {};
  // A browser's estimate includes the application's own files, which are needed offline.
  const other = textStorage() + (caches ? rest : Math.max(0, (await ownFiles()) - msgs));
  return { web, emoji, msgs, other, total: web + emoji + msgs + other, chats: chatsOf(entries), native: !!caches };
}
