import { reportedErrors } from '#kit/actions';
import { $ } from '#kit/html';
import { toast } from '#kit/toast';

let renewing = false;

/**
 * Called when a module fails to load. After an update its file is gone, so the page reloads. Otherwise the user gets an error, if they have
 * `tapped` for it.
 */
async function renew(tapped: boolean): Promise<void> {
  if (renewing) return;
  renewing = true;
  const own = $('script[type="module"]')?.getAttribute('src');
  const start = await fetch('./', { cache: 'no-store', signal: AbortSignal.timeout(10_000) })
    .then((answer) => (answer.ok ? answer.text() : null))
    .catch(() => null);
  if (own && start && !start.includes(own)) location.reload();
  else if (tapped) toast(start ? 'Что-то пошло не так. Попробуйте ещё раз' : 'Нет соединения с сервером');
  renewing = false;
}

addEventListener('vite:preloadError', ({ payload }) => {
  reportedErrors.add(payload);
  void renew(navigator.userActivation.isActive);
});
