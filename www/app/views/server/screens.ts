import { opens } from '#kit/opens';

export interface OpenServer {
  /** By default a wide window also opens a channel. False when the caller opens one itself. */
  autoOpen?: boolean;
  /** Keeps the server's page where it is, even beneath other pages. */
  stays?: boolean;
  /** The id of a message to open. */
  jumpTo?: number;
}

export const openServer = opens(async () => (await import('./page/open')).openServer);

export const createServer = opens(async () => (await import('./catalog/create')).createServer);

export const openChannelManager = opens(async () => (await import('./channels/manager')).openChannelManager);

/** The catalogue of public servers. */
export const openCatalog = opens(async () => (await import('./catalog/catalog')).openCatalog);

/** Lets the user set the activity that other members of their servers see. No screen opens this yet. */
export const openActivity = opens(async () => (await import('./people/activityeditor')).openActivity);

/** The rights that every member of a server has. */
export const editEveryone = opens(async () => (await import('./rights/everyone')).editEveryone);
