import type { AppLock } from '#core/applock';
import { bus } from '#core/bus';
import { ls } from '#core/ls';
import { onHide } from '#core/platform';
import { appRoot } from '#kit/overlays';

const isSet = () => ls.get<AppLock | null>('applock')?.hash;
const load = () => import('./watch');

/** Whoever has set a code gives it before anything of theirs is drawn. */
function initAppLock(): void {
  if (!isSet()) return;
  const app = appRoot();
  app.inert = true;
  app.dataset.awaitsLock = '';
  app.style.contentVisibility = 'hidden';
  load().then(
    ({ showLock }) => showLock(),
    () => setTimeout(() => location.reload(), 3000),
  );
}
bus.on('start:user', initAppLock);

// It may have been set since, also in another tab.
onHide(() => isSet() && void load());
addEventListener('storage', ({ key }) => {
  if (key?.endsWith('applock_now') && isSet()) void load().then(({ showLock }) => showLock());
});
