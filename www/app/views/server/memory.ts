import { lsPlain } from '#core/ls';

const COLLAPSED = 'srv_collapsed';
/** So many collapsed categories are remembered, the newest ones. */
const MOST = 200;

const nameOf = (chatId: number, category: string): string => `${chatId}:${category}`;

const stored = lsPlain.get<unknown>(COLLAPSED, []);
const collapsed = new Set<string>(Array.isArray(stored) ? stored : []);

export const isCollapsed = (chatId: number, category: string): boolean => collapsed.has(nameOf(chatId, category));

export function toggleCategory(chatId: number, category: string): void {
  const name = nameOf(chatId, category);
  if (!collapsed.delete(name)) collapsed.add(name);
  lsPlain.set(COLLAPSED, [...collapsed].slice(-MOST));
}

/** The channel that the user read last on a server. 0 is the general channel. */
export const lastChannel = (chatId: number): number => lsPlain.get(`srv_last_${chatId}`, 0);
export const keepLastChannel = (chatId: number, id: number): void => lsPlain.set(`srv_last_${chatId}`, id);

/** Whether the user has confirmed their age for a channel. `start.ts` deletes this when they sign out. */
export const isOfAge = (channelId: number): boolean => lsPlain.get(`nsfw_ok_${channelId}`, false);
export const keepAge = (channelId: number): void => lsPlain.set(`nsfw_ok_${channelId}`, true);
