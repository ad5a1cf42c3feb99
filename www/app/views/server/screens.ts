import { opens } from '#kit/opens';

export interface OpenServer {
  /** False where the caller opens a channel: otherwise a wide window does it by itself. */
  autoOpen?: boolean;
  /** Where its page lies beneath others, it stays there. */
  stays?: boolean;
  /** The message at which its channel opens. */
  jumpTo?: number;
}

export const openServer = opens(async () => (await import('./page/open')).openServer);

export const createServer = opens(async () => (await import('./catalog/create')).createServer);

/** Puts the channels and categories of a server in order. */
export const openChannelManager = opens(async () => (await import('./channels/manager')).openChannelManager);

/** Public servers, by game and topic. */
export const openCatalog = opens(async () => (await import('./catalog/catalog')).openCatalog);

/** What the user is doing, for those who share a server with them. No screen leads there yet. */
export const openActivity = opens(async () => (await import('./people/activityeditor')).openActivity);

/** What every member of a server may do. */
export const editEveryone = opens(async () => (await import('./rights/everyone')).editEveryone);
