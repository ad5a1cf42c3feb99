import { opens } from '#kit/opens';

/** Everything about a chat; with "media", at what was shared there. */
export const openChatInfo = opens(async () => (await import('./page')).openChatInfo);

/** Changes how a group or channel looks to everybody. */
export const editChat = opens(async () => (await import('./edit')).editChat);
