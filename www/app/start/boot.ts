import type { Me } from '#common/types';
import { keepMe } from '#core/account/me';
import { ApiError, api } from '#core/api';
import { after, latest } from '#core/async';
import { bus } from '#core/bus';
import { goOffline, loadCachedChats } from '#core/chats/cache';
import { loadChats } from '#core/chats/chats';
import { ls } from '#core/ls';
import { firstChats } from '#core/net/resync';
import { syncNativeAuth } from '#core/net/session';
import { socket } from '#core/net/socket';
import { untilLoaded } from '#core/net/untilanswered';
import { native } from '#core/platform';
import { showError } from '#kit/actions';
import { $ } from '#kit/html';
import { stillWanted } from '#kit/pages';
import { buildShell, showOffline, switchTab } from '#kit/shell';
import { registerWorker } from '#kit/worker';
import { dropSplash, showStartFault } from './fault';
import { firstTab, keepAddress, takeStartLink } from './startlink';

const begin = latest();

/** Loads the user's profile. Late answers are ignored. */
export async function loadMe(): Promise<void> {
  const current = begin();
  const me = await api.get<Me>('/api/me');
  if (current()) keepMe(me);
}

async function build(): Promise<void> {
  bus.emit('start:user');
  buildShell($('#app')!);
  // Most starts have nothing to send, so the module loads only if needed.
  if (ls.keys('outbox_').length) void untilLoaded(() => import('#core/messages/outbox')).then(({ restoreOutbox }) => restoreOutbox());
  await loadCachedChats();
  switchTab(firstTab());
  waits = stillWanted();
  dropSplash();
  native('ready');
}

let built: Promise<void> | undefined;

let started = false;
/** Whether to open what the start address asks for: the user may have opened something else since. */
let waits = (): boolean => true;

/** Opens what the page's address asks for. */
function openLink(wanted = true): void {
  started = true;
  const asked = takeStartLink();
  // A text shared from another application is never dropped.
  const link = wanted || asked.tapped ? asked : asked.share ? { share: asked.share } : {};
  if (Object.keys(link).length) void import('./deeplinks').then(({ openStartLink }) => openStartLink(link));
}

// For a link to this page, the browser only changes the hash.
addEventListener('hashchange', () => {
  keepAddress();
  if (started) openLink();
});

/** Builds the shell once and connects. Runs again after a start without a network. */
export async function boot(me?: Me, offline = false): Promise<void> {
  if (me) keepMe(me);
  built ??= build();
  try {
    await built;
  } catch (error) {
    return showStartFault(error);
  }

  socket.open();
  syncNativeAuth();
  after(2500, () => void untilLoaded(() => import('#core/people/regions')).then(({ startRegionPicker }) => startRegionPicker()));
  after(2500, () => void untilLoaded(() => import('./letters')).then(({ prepareLetters }) => prepareLetters()));

  if (offline) {
    goOffline();
    showOffline(true);
    setTimeout(comeBack, 3000);
  } else {
    try {
      await firstChats();
    } catch (error) {
      if (error instanceof ApiError && error.status) showError(error);
    }
  }

  openLink(waits());
  // The desktop wrapper detects games by default, but nothing here uses that.
  native('setGameDetect', false);
  if (offline) return;
  void registerWorker();
  after(2500, () => void untilLoaded(() => import('#core/messages/history')).then(({ prefetchMessages }) => prefetchMessages()));
}

/** Tries again until the service answers. */
async function comeBack(): Promise<void> {
  try {
    await loadMe();
    await loadChats();
    showOffline(false);
  } catch (error) {
    if (!(error instanceof ApiError && error.status === 401)) setTimeout(comeBack, 5000);
  }
}
