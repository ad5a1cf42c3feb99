import { opens } from '#kit/opens';

/** The list of the user's bots. */
export const myBotsPage = opens(async () => (await import('./page')).myBotsPage);

/** The bots of a group or channel. */
export const botsPage = opens(async () => (await import('./chatbots')).botsPage);

/** Adds a bot to a group or channel, or edits its rights there. */
export const configureBot = opens(async () => (await import('./configure')).configureBot);

export const addBotToChat = opens(async () => (await import('./chooser')).addBotToChat);
