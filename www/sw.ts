/** Set by the build: the name of this release, and its scripts, styles and fonts. */
declare const RELEASE: string;
declare const BUILT: string[];

interface PushPayload {
  title?: string;
  body?: string;
  icon?: string;
  /** A new notification replaces the shown one with the same tag. */
  tag?: string;
  kind?: 'message' | 'call' | 'over' | 'test';
  chat_id?: number;
  /** The message at which to open the chat, in its topic. */
  message_id?: number;
}

const worker = self as unknown as ServiceWorkerGlobalScope;
const SCOPE = worker.registration.scope;
const CACHE = `vxq-shell-${RELEASE}`;

const inScope = (path: string): string => new URL(path, SCOPE).href;
const START = inScope('./');
const BADGE = inScope('assets/pwa/badge-96.png');
const ICON = inScope('assets/pwa/icon-192.png');

/** Files whose addresses are the same in all releases, so the browser's cache may have old ones. */
const FIXED = [START, inScope('manifest.json'), inScope('icon.svg'), inScope('config.js'), ICON, BADGE];

/**
 * Stores everything that a start needs. The page itself comes last, since it is useless without its scripts. Files that were loaded stay,
 * so that even a bad connection gets there in the end.
 */
async function fill(): Promise<void> {
  const cache = await caches.open(CACHE);
  const there = new Set((await cache.keys()).map(({ url }) => url));
  await Promise.all(BUILT.map(inScope).map((url) => there.has(url) || cache.add(url)));
  await cache.addAll(FIXED.map((url) => new Request(url, { cache: 'no-cache' })));
}

async function install(): Promise<void> {
  // Without these files, the worker still shows notifications. The next start tries again.
  await fill().catch(() => {});
  await worker.skipWaiting();
}

async function activate(): Promise<void> {
  // Deletes older releases once this one can start.
  if (await (await caches.open(CACHE)).match(START)) {
    const names = await caches.keys();
    await Promise.all(names.filter((name) => name.startsWith('vxq-') && name !== CACHE).map((name) => caches.delete(name)));
  }
  await worker.clients.claim();
}

worker.addEventListener('install', (event) => event.waitUntil(install()));
worker.addEventListener('activate', (event) => event.waitUntil(activate()));

/** How long a start waits for the network before it uses the stored files, in ms. */
const PATIENCE = 800;

const OWN = new Set(BUILT.map(inScope));
const CONFIG = inScope('config.js');

/** The page and the configuration are requested together, and share this time. */
let start: { until: number; config?: Promise<Response> } = { until: 0 };

worker.addEventListener('fetch', (event) => {
  const { request } = event;
  const { origin, pathname } = new URL(request.url);
  const address = origin + pathname;
  if (request.method !== 'GET' || !address.startsWith(SCOPE) || /\/(api|uploads|once|rt|ws|bot)\//.test(pathname)) return;

  if ([START, inScope('index.html')].includes(address) && request.mode === 'navigate') {
    start = { until: Date.now() + PATIENCE, config: renew(event, new Request(CONFIG, { cache: 'no-cache' })) };
    event.waitUntil(stored(START).then((copy) => (copy ? undefined : fill().catch(() => {}))));
    event.respondWith(inTime(fetch(request), START));
  } else if (request.mode === 'navigate') {
    event.respondWith(fetch(request).catch(() => storedOr(START)));
  } else if (address === CONFIG) {
    event.respondWith(inTime(start.config ?? renew(event, request), CONFIG));
    start.config = undefined;
  } else if (OWN.has(address)) {
    // The names of these files contain a hash of their content.
    event.respondWith(stored(address).then((copy) => copy ?? fetch(request)));
  } else if (/\.(m?js|css|svg|png|json|woff2?)$|\/pdfjs\//.test(pathname)) {
    // The PDF renderer loads fonts, character maps and picture decoders by name.
    event.respondWith(renew(event, request).catch(() => storedOr(request)));
  }
});

/** Loads from the network, and stores the answer. */
function renew(event: FetchEvent, request: Request): Promise<Response> {
  const answer = fetch(request);
  const copy = answer.then((response) => response.clone());
  event.waitUntil(copy.then(async (response) => response.ok && (await caches.open(CACHE)).put(request, response)).catch(() => {}));
  return answer;
}

/** The network's answer or, if that is late or fails, the stored copy. */
async function inTime(answer: Promise<Response>, place: string): Promise<Response> {
  const late = new Promise<undefined>((done) => setTimeout(done, start.until - Date.now()));
  const first = await Promise.race([answer, late]).catch(() => undefined);
  return first ?? (await stored(place)) ?? answer;
}

async function stored(place: RequestInfo): Promise<Response | undefined> {
  const options = { ignoreVary: true };
  return (await (await caches.open(CACHE)).match(place, options)) ?? (await caches.match(place, options));
}

const storedOr = async (place: RequestInfo): Promise<Response> => (await stored(place)) ?? Response.error();

function readPush(data: PushMessageData | null): PushPayload {
  if (!data) return {};
  try {
    const payload = data.json();
    if (payload && typeof payload === 'object') return payload;
  } catch {}
  return { body: data.text() };
}

const windows = () => worker.clients.matchAll({ type: 'window', includeUncontrolled: true });

/** Caches by which the application passes on its settings: a code is set, no message texts, no sound, no vibration. */
const MARKS = ['applock', 'wordless', 'soundless', 'still'];

async function notify({ title, body, icon, tag, kind = 'message', chat_id = 0, message_id = 0 }: PushPayload): Promise<void> {
  // The call was answered on another device, or the caller has hung up.
  if (kind === 'over') {
    for (const notice of await worker.registration.getNotifications({ tag })) notice.close();
    return;
  }
  const open = (await windows()).some((client) => client.focused || client.visibilityState === 'visible');
  // A visible window shows its own notices.
  if (open && kind !== 'test') return;
  const [locked, wordless, soundless, still] = await Promise.all(MARKS.map((name) => caches.has(name)));
  if (kind === 'message' && locked) [title, body, icon] = ['Vantiro', '🔒 Новое сообщение', undefined];
  else if (kind === 'message' && wordless) body = 'Новое сообщение';
  const call = kind === 'call';
  // An empty pattern would mean the system's default.
  const vibrate = still ? [0] : call ? [400, 200, 400, 200, 400] : [120, 60, 120];
  const options: NotificationOptions & { renotify?: boolean; vibrate?: number[]; actions: { action: string; title: string }[] } = {
    body: body ?? '',
    icon: icon ? inScope(icon) : ICON,
    badge: BADGE,
    requireInteraction: call,
    // A silent notification must not have a pattern.
    ...(soundless ? { silent: true } : { vibrate }),
    data: { chat_id, message_id, kind },
    actions: call ? [{ action: 'open', title: 'Ответить' }] : [],
    ...(tag && { tag, renotify: true }),
  };
  await worker.registration.showNotification(title ?? 'Vantiro', options);
}

/** Notifications are shown one after another. Otherwise the older of two with the same tag might stay. */
let notified: Promise<void> = Promise.resolve();

worker.addEventListener('push', (event) => {
  const payload = readPush(event.data);
  notified = notified.catch(() => {}).then(() => notify(payload));
  event.waitUntil(notified);
});

async function openFrom({ chat_id: id, message_id: message }: { chat_id: number; message_id: number }): Promise<void> {
  const open = (await windows()).find((client) => client.url.startsWith(SCOPE));
  if (!open) {
    await worker.clients.openWindow(id ? `${SCOPE}#chat=${id}${message ? `/${message}` : ''}` : SCOPE);
    return;
  }
  if (id) open.postMessage({ type: 'open-chat', id, message });
  await open.focus();
}

worker.addEventListener('notificationclick', (event) => {
  event.notification.close();
  event.waitUntil(openFrom(event.notification.data));
});
