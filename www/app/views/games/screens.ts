import type { Chat } from '#core/types';

/** How throws and games are drawn, and what a tap on them opens. */
export const games = () => import('./parts');

export const pickGame = async (chat: Chat): Promise<void> => (await games()).pickGame(chat);
