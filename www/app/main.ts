import { type ApiError, api } from '#core/api';
import { bus } from '#core/bus';
import { databaseWakes } from '#core/database';
import { ls } from '#core/ls';
import { checkMe } from '#core/records';
import { token, tokenReady } from '#core/session';
import { state } from '#core/state';
import type { Me } from '#core/types';
import '#kit/mediafallback';
import '#kit/notices';
import '#kit/ripple';
import { applySettings } from '#kit/theme';
import '#kit/uploadpill';
import { showAuth } from '#screens';
import { boot, loadMe } from './start/boot';
import { keepStartLink } from './start/deeplinks';
import { dropSplash, showOfflineFault, showStartFault, showStorageFault } from './start/fault';
import { installHandlers } from './start/handlers';
import { guardMedia } from './start/insecure';
import './start/signout';

async function start(): Promise<void> {
  await tokenReady();
  const signIn = () => {
    dropSplash();
    return showAuth((me) => void boot(me));
  };
  const known = checkMe(ls.get('me'));
  if (!token) return known && databaseWakes() ? showStorageFault(signIn) : signIn();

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

// The tabs, and whatever else a family does when the application starts.
import.meta.glob('./views/*/start.ts', { eager: true });

if (navigator.userAgent.includes('QuorvexApp/')) document.documentElement.classList.add('android-ime');
applySettings();
guardMedia();
keepStartLink();
installHandlers();
bus.on('ws:me:refresh', () => void loadMe().catch(() => {}));
start().catch(showStartFault);
