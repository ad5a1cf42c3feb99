import type { Me } from '#common/types';

/** Its sheet comes beside the script: in it, it would stand before those that it builds on. */
export async function showAuth(
  done: (me: Me | undefined, token: string) => void,
  options?: { closable?: boolean; title?: string },
): Promise<void> {
  const [screen] = await Promise.all([import('./screen'), import('./auth.css')]);
  screen.showAuth(done, options);
}
