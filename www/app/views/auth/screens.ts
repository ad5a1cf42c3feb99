import type { Me } from '#core/types';

export const showAuth = async (done: (me: Me) => void, options?: { closable?: boolean; title?: string }): Promise<void> =>
  (await import('./screen')).showAuth(done, options);
