/** Put here by the build: a name for this release, and its scripts, styles and fonts. */
declare const RELEASE: string;
declare const BUILT: string[];

interface PushPayload {
  title?: string;
  body?: string;
  icon?: string;
  /** A new notification takes the place of the shown one with the same tag. */
  tag?: string;
  kind?: 'message' | 'call' | 'test';
  chat_id?: number;
}

const worker = self as unknown as ServiceWorkerGlobalScope;
const SCOPE = worker.registration.scope;
const CACHE = `vxq-shell-${RELEASE}`;

const inScope = (path: string): string => new URL(path, SCOPE).href;
const START = inScope('./');
const BADGE = inScope('assets/pwa/badge-96.png');
const ICON = inScope('assets/pwa/icon-192.png');

/** Addresses that stay the same from release to release, so the browser's own copy may be an old one. */
const FIXED = [START, inScope('manifest.json'), inScope('icon.svg'), inScope('config.js'), ICON, BADGE];

async function install(): Promise<void> {
  const cache = await caches.open(CACHE);
  const fresh = FIXED.map((url) => new Request(url, { cache: 'no-cache' }));
  // Without its copy the worker still shows notifications, and the next start fills the cache.
  await cache.addAll([...fresh, ...BUILT.map(inScope)]).catch(() => {});
  await worker.skipWaiting();
}

async function activate(): Promise<void> {
  // An older copy goes when this release can start without it.
  if (await (await caches.open(CACHE)).match(START)) {
    const names = await caches.keys();
    await Promise.all(names.filter((name) => name.startsWith('vxq-') && name !== CACHE).map((name) => caches.delete(name)));
  }
  await worker.clients.claim();
}

worker.addEventListener('install', (event) => event.waitUntil(install()));
worker.addEventListener('activate', (event) => event.waitUntil(activate()));

worker.addEventListener('fetch', (event) => {
  const { request } = event;
  const { origin, pathname } = new URL(request.url);
  const ours = request.method === 'GET' && (origin + pathname).startsWith(SCOPE);
  if (!ours || /\/(api|uploads|once|rt|ws|bot)\//.test(pathname)) return;

  const isPage = request.mode === 'navigate';
  const isStart = isPage && [START, inScope('index.html')].includes(origin + pathname);
  const kept = isStart || /\.(m?js|css|svg|png|json|woff2?)$/.test(pathname);

  const answer = fetch(request);
  event.respondWith(answer.catch(() => stored(isPage ? START : request)));
  if (!kept) return;
  event.waitUntil(
    answer
      .then(async (response) => {
        if (!response.ok) return;
        const copy = response.clone();
        await (await caches.open(CACHE)).put(isStart ? START : request, copy);
      })
      .catch(() => {}),
  );
});

async function stored(request: RequestInfo): Promise<Response> {
  const options = { ignoreVary: true };
  const copy = (await (await caches.open(CACHE)).match(request, options)) ?? (await caches.match(request, options));
  return copy ?? Response.error();
}

function readPush(data: PushMessageData | null): PushPayload {
  if (!data) return {};
  try {
    const payload = data.json();
    if (payload && typeof payload === 'object') return payload;
  } catch {}
  return { body: data.text() };
}

const windows = () => worker.clients.matchAll({ type: 'window', includeUncontrolled: true });

async function notify({ title, body, icon, tag, kind = 'message', chat_id = 0 }: PushPayload): Promise<void> {
  const open = (await windows()).some((client) => client.focused || client.visibilityState === 'visible');
  // An application in view tells its user by itself.
  if (open && kind !== 'test') return;
  const call = kind === 'call';
  const options: NotificationOptions & { renotify?: boolean; vibrate: number[]; actions: { action: string; title: string }[] } = {
    body: body ?? '',
    icon: icon ? inScope(icon) : ICON,
    badge: BADGE,
    requireInteraction: call,
    vibrate: call ? [400, 200, 400, 200, 400] : [120, 60, 120],
    data: { chat_id, kind },
    actions: call ? [{ action: 'open', title: 'Ответить' }] : [],
    ...(tag && { tag, renotify: true }),
  };
  await worker.registration.showNotification(title ?? 'Vantiro', options);
}

/** One after another, or the older of two with the same tag might stay. */
let notified: Promise<void> = Promise.resolve();

worker.addEventListener('push', (event) => {
  const payload = readPush(event.data);
  notified = notified.catch(() => {}).then(() => notify(payload));
  event.waitUntil(notified);
});

async function openFrom({ chat_id: id }: { chat_id: number }): Promise<void> {
  const open = (await windows()).find((client) => client.url.startsWith(SCOPE));
  if (!open) {
    await worker.clients.openWindow(id ? `${SCOPE}#chat=${id}` : SCOPE);
    return;
  }
  if (id) open.postMessage({ type: 'open-chat', id });
  await open.focus();
}

worker.addEventListener('notificationclick', (event) => {
  event.notification.close();
  event.waitUntil(openFrom(event.notification.data));
});
