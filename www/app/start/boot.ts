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

/** Asks for the profile. An answer that comes after a newer one was asked for changes nothing. */
export async function loadMe(): Promise<void> {
  const current = begin();
  const me = await api.get<Me>('/api/me');
  if (current()) keepMe(me);
}

async function build(): Promise<void> {
  bus.emit('start:user');
  buildShell($('#app')!);
  // Most starts have nothing to send.
  if (ls.keys('outbox_').length) void untilLoaded(() => import('#core/messages/outbox')).then(({ restoreOutbox }) => restoreOutbox());
  await loadCachedChats();
  switchTab(firstTab());
  waits = stillWanted();
  dropSplash();
  native('ready');
}

let built: Promise<void> | undefined;

let started = false;
/** Whether the user waits for what the start address has asked for, and has opened nothing else since the shell stands there. */
let waits = (): boolean => true;

/** Opens what an address has asked for. */
function openLink(wanted = true): void {
  started = true;
  const asked = takeStartLink();
  // A text from another application would be lost.
  const link = wanted || asked.tapped ? asked : asked.share ? { share: asked.share } : {};
  if (Object.keys(link).length) void import('./deeplinks').then(({ openStartLink }) => openStartLink(link));
}

// A link that is opened in this very page loads nothing anew: the browser only changes the address.
addEventListener('hashchange', () => {
  keepAddress();
  if (started) openLink();
});

/** Builds the shell, the first time, and connects. Runs again when the first attempt met no network. */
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
  // A wrapper may look for games from its own start on, and nobody here is told of them.
  native('setGameDetect', false);
  if (offline) return;
  void registerWorker();
  after(2500, () => void untilLoaded(() => import('#core/messages/history')).then(({ prefetchMessages }) => prefetchMessages()));
}

/** Asks again and again until the service answers. */
async function comeBack(): Promise<void> {
  try {
    await loadMe();
    await loadChats();
    showOffline(false);
  } catch (error) {
    if (!(error instanceof ApiError && error.status === 401)) setTimeout(comeBack, 5000);
  }
}
