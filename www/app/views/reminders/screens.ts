import type { Message } from '#core/types';

export const remindAbout = async (message: Message, note?: string): Promise<void> => (await import('./remind')).remindAbout(message, note);
