import { centries } from '#core/device/cache';

/** The room that a chat's messages take on this device. */
export interface ChatUsage {
  id: number;
  size: number;
  /** How many messages are there. */
  count: number;
}

/** What takes room on this device, in bytes. */
export interface Usage {
  /** Photos, videos and files. Only the native side knows: a browser keeps them in a place of its own. */
  web: number;
  emoji: number;
  msgs: number;
  other: number;
  total: number;
  /** The largest first. */
  chats: ChatUsage[];
  /** The native side keeps copies, and can clear them. */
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

/** Characters take two bytes each. */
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

/** A forum's topics lie under names of their own. */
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
  // In a browser the estimate counts the application's own files too, which make it start without a network.
  const other = textStorage() + (caches ? rest : Math.max(0, (await ownFiles()) - msgs));
  return { web, emoji, msgs, other, total: web + emoji + msgs + other, chats: chatsOf(entries), native: !!caches };
}
