import { opens } from '#kit/opens';

/** The user's own bots. */
export const myBotsPage = opens(async () => (await import('./page')).myBotsPage);

/** The bots of a group or channel. */
export const botsPage = opens(async () => (await import('./chatbots')).botsPage);

/** Brings a bot into a group or channel, or changes what it may do there. */
export const configureBot = opens(async () => (await import('./configure')).configureBot);

export const addBotToChat = opens(async () => (await import('./chooser')).addBotToChat);
