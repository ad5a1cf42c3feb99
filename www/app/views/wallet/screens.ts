import type { Chat, ChatSaleMedia, InvoiceMedia, User } from '#core/types';

export const openWallet = async (): Promise<void> => (await import('./page')).openWallet();

/** Rubles for a person. */
export const sendTransfer = async (user: User, onDone?: () => void): Promise<void> =>
  (await import('./transfer')).sendTransfer(user, onDone);

/** Rubles for a group or channel, or for the author of a post. */
export const donate = async (what: { chat: Chat } | { post: { id: number; author: User } }): Promise<void> =>
  (await import('./transfer')).donate(what);

export const payInvoice = async (id: number, media: InvoiceMedia): Promise<void> => (await import('./purchases')).payInvoice(id, media);

export const buyChatSale = async (id: number, media: ChatSaleMedia): Promise<void> => (await import('./purchases')).buyChatSale(id, media);

/** What people give for the service itself, and the open report on it. */
export const supportPage = async (onChange?: () => void): Promise<void> => (await import('./support')).supportPage(onChange);
