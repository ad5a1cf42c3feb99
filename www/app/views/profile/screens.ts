import { state } from '#core/state';
import { opens } from '#kit/opens';
import { switchTab } from '#kit/shell';

const openPerson = opens(async () => (await import('./page')).openUser);

/** Opens a person's profile. For the user's own, this is the tab. */
export const openUser = async (id: number): Promise<void> => {
  if (id === state.me?.id) switchTab('profile');
  else await openPerson(id);
};

/** Edits the user's own profile. */
export const editProfile = opens(async () => (await import('./edit')).editProfile);

/** Edits the profile of one of the user's bots. */
export const editBot = opens(async () => (await import('./bot')).editBot);
