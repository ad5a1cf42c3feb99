import { state } from '#core/state';
import { opens } from '#kit/opens';
import { switchTab } from '#kit/shell';

const openPerson = opens(async () => (await import('./page')).openUser);

/** A person's page. The user's own one is their tab. */
export const openUser = async (id: number): Promise<void> => {
  if (id === state.me?.id) switchTab('profile');
  else await openPerson(id);
};

/** Changes what others see of the user. */
export const editProfile = opens(async () => (await import('./edit')).editProfile);

/** Changes the public face of one of the user's bots. */
export const editBot = opens(async () => (await import('./bot')).editBot);
