import type { Me } from '#common/types';

/** The style sheet loads here and not in the module: otherwise it would come before the sheets that it overrides. */
export async function showAuth(
  done: (me: Me | undefined, token: string) => void,
  options?: { closable?: boolean; title?: string },
): Promise<void> {
  const [screen] = await Promise.all([import('./screen'), import('./auth.css')]);
  screen.showAuth(done, options);
}
