import { opens } from '#kit/opens';

/** The page about a chat. "media" opens it at the shared media. */
export const openChatInfo = opens(async () => (await import('./page')).openChatInfo);

/** Edits title, description and pictures of a group or channel. */
export const editChat = opens(async () => (await import('./edit')).editChat);
