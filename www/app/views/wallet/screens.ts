import { opens } from '#kit/opens';

export const openWallet = opens(async () => (await import('./page')).openWallet);

/** Sends money to a person. */
export const sendTransfer = opens(async () => (await import('./transfer')).sendTransfer);

/** Donates to a group or channel, or to the author of a post. */
export const donate = opens(async () => (await import('./transfer')).donate);

export const payInvoice = opens(async () => (await import('./purchases')).payInvoice);

export const buyChatSale = opens(async () => (await import('./purchases')).buyChatSale);

/** Donations for the service itself, with its public report. */
export const supportPage = opens(async () => (await import('./support')).supportPage);
