import { $ } from '#kit/html';

let renewing = false;

/** A part of the application didn't load. After an update its file is gone, and only the new start page knows the others. */
async function renew(): Promise<void> {
  if (renewing) return;
  renewing = true;
  const own = $('script[type="module"]')?.getAttribute('src');
  const start = await fetch('./', { cache: 'no-store', signal: AbortSignal.timeout(10_000) })
    .then((answer) => (answer.ok ? answer.text() : null))
    .catch(() => null);
  if (own && start && !start.includes(own)) location.reload();
  renewing = false;
}

addEventListener('vite:preloadError', () => void renew());
