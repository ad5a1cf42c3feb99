import type { Me } from '#common/types';
import { endPage } from '#core/account/signout';
import { type ApiError, api } from '#core/api';
import { after, ignore } from '#core/async';
import { bus } from '#core/bus';
import { isCurrent } from '#core/net/session';
import { socket } from '#core/net/socket';
import { untilLoaded } from '#core/net/untilanswered';
import { state } from '#core/state';
// The service tells of each message once, and the connection opens with the start.
import '#core/messages/messages';
import '#core/people/friends';
import '#kit/mediafallback';
import { boot, loadMe } from './boot';
import { showOfflineFault } from './fault';
import { installHandlers } from './handlers';

export { boot } from './boot';

// The tabs, and whatever else a family does when the application starts.
import.meta.glob('../views/*/start.ts', { eager: true });

installHandlers();

/** Another tab has signed out, or into another account. This one would go on showing what isn't here any more. */
function followSession(): void {
  if (isCurrent()) return;
  endPage();
  location.reload();
}
const present = new AbortController();
// A page that ends changes the session by itself.
bus.on('page:end', () => present.abort());
addEventListener('storage', ({ key }) => key?.endsWith('_session') && followSession(), { signal: present.signal });
// While this part was on its way, nobody listened.
followSession();

// A font that arrives has every text laid out anew. This one is tiny, and now there are few texts.
document.fonts.load('1em "Inter Variable"', '₽').catch(ignore);
const loadSignOut = () => import('./signout');
// The very first answer may say that the session is over.
bus.on('logout', () => void untilLoaded(loadSignOut).then(({ signOut }) => signOut()));
// Rows move most while the first answers come in, and nothing waits for this.
void untilLoaded(() => import('#kit/press'));
// Once the first tab stands there.
after(1000, () => {
  void untilLoaded(loadSignOut);
  void untilLoaded(() => import('#kit/menuplace'));
  void untilLoaded(() => import('#kit/ripple'));
  void untilLoaded(() => import('#kit/nameflow'));
});
bus.on('open:name', (name) => void import('./deeplinks').then(({ openNameLink }) => openNameLink(name)));
// The pill comes with the first upload, and hears of the others by itself.
const stopWaiting = bus.on('uploads:changed', () => {
  const watch = ({ watchUploads }: typeof import('#kit/uploadpill')) => {
    stopWaiting();
    watchUploads();
  };
  // Without a connection it may not load yet.
  import('#kit/uploadpill').then(watch, ignore);
});
const reloadMe = (): void => void loadMe().catch(ignore);
bus.on('ws:me:refresh', reloadMe);
// The first connection comes with a start, which asks by itself.
bus.on('resync', () => socket.session > 1 && reloadMe());

/** Starts for the user who is signed in on this device, at once if their profile is known. */
export async function startSignedIn(known?: Me): Promise<void> {
  if (known) {
    state.me = known;
    void boot();
  }
  try {
    if (known) await loadMe();
    else await boot(await api.get<Me>('/api/me'));
  } catch (error) {
    const { status, message } = error as ApiError;
    // A refused token signs out and loads the page anew; that is on its way.
    if (status === 401) return;
    if (!known) showOfflineFault(message);
    else if (status === 0) await boot(undefined, true);
  }
}
