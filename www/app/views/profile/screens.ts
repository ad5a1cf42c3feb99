import { state } from '#core/state';
import type { User } from '#core/types';
import { switchTab } from '#kit/shell';

/** A person's page. The user's own one is their tab. */
export const openUser = async (id: number): Promise<void> => {
  if (id === state.me?.id) switchTab('profile');
  else (await import('./page')).openUser(id);
};

/** Changes what others see of the user. */
export const editProfile = async (): Promise<void> => (await import('./edit')).editProfile();

/** Changes the public face of one of the user's bots. */
export const editBot = async (bot: User, onDone?: () => void): Promise<void> => (await import('./bot')).editBot(bot, onDone);
