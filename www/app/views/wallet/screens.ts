import { opens } from '#kit/opens';

export const openWallet = opens(async () => (await import('./page')).openWallet);

/** Rubles for a person. */
export const sendTransfer = opens(async () => (await import('./transfer')).sendTransfer);

/** Rubles for a group or channel, or for the author of a post. */
export const donate = opens(async () => (await import('./transfer')).donate);

export const payInvoice = opens(async () => (await import('./purchases')).payInvoice);

export const buyChatSale = opens(async () => (await import('./purchases')).buyChatSale);

/** What people give for the service itself, and the open report on it. */
export const supportPage = opens(async () => (await import('./support')).supportPage);
