import type { Me } from '#common/types';
import { endPage } from '#core/account/signout';
import { type ApiError, api } from '#core/api';
import { after, ignore } from '#core/async';
import { bus } from '#core/bus';
import { hasBegunWork } from '#core/device/begunwork';
import { isCurrent } from '#core/net/session';
import { socket } from '#core/net/socket';
import { untilLoaded } from '#core/net/untilanswered';
import { state } from '#core/state';
// `messages` must be loaded before the connection opens: each message arrives once.
import '#core/messages/messages';
import '#core/people/friends';
import '#kit/mediafallback';
import { boot, loadMe } from './boot';
import { showOfflineFault } from './fault';
import { installHandlers } from './handlers';

export { boot } from './boot';

// Every family's tabs and start-up work.
import.meta.glob('../views/*/start.ts', { eager: true });

installHandlers();

/** Reloads the page when another tab has signed out or changed accounts. */
function followSession(): void {
  if (isCurrent()) return;
  endPage();
  location.reload();
}
const present = new AbortController();
// Signing out in this page changes the session, too.
bus.on('page:end', () => present.abort());
addEventListener('storage', ({ key }) => key?.endsWith('_session') && followSession(), { signal: present.signal });
// The session may have changed before the listener was added.
followSession();

// A font that arrives late changes the layout of every text. This tiny one loads while there are few.
document.fonts.load('1em "Inter Variable"', '₽').catch(ignore);
const loadSignOut = () => import('./signout');
// Even the first answer may say that the session is over.
bus.on('logout', () => void untilLoaded(loadSignOut).then(({ signOut }) => signOut()));
// Rows move most while the first answers arrive.
void untilLoaded(() => import('#kit/press'));
// Before the first posts with videos.
void untilLoaded(() => import('#kit/largefilms'));
after(1000, () => {
  void untilLoaded(() => import('#kit/frameflood'));
  void untilLoaded(loadSignOut);
  void untilLoaded(() => import('#kit/menuplace'));
  void untilLoaded(() => import('#kit/ripple'));
  void untilLoaded(() => import('#kit/nameflow'));
});
bus.on('start:online', () => hasBegunWork() && void untilLoaded(() => import('./resume')));
bus.on('open:name', (name) => void import('./deeplinks').then(({ openNameLink }) => openNameLink(name)));
// Loads with the first upload, and listens for itself from then on.
const stopWaiting = bus.on('uploads:changed', () => {
  const watch = ({ watchUploads }: typeof import('#kit/uploadpill')) => {
    stopWaiting();
    watchUploads();
  };
  import('#kit/uploadpill').then(watch, ignore);
});
const reloadMe = (): void => void loadMe().catch(ignore);
bus.on('ws:me:refresh', reloadMe);
// The first connection belongs to the start, which loads the profile itself.
bus.on('resync', () => socket.session > 1 && reloadMe());

/** Starts for the user who is signed in on this device. With a `known` profile, at once. */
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
    // A refused token signs out, and the page reloads.
    if (status === 401) return;
    if (!known) showOfflineFault(message);
    else if (status === 0) await boot(undefined, true);
  }
}
