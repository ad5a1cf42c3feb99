import { api } from '#core/api';
import { bus } from '#core/bus';
import { ls } from '#core/ls';
import { token, tokenReady } from '#core/session';
import { state } from '#core/state';
import type { Me } from '#core/types';
import { $, fill, html } from '#kit/html';
import '#kit/mediafallback';
import '#kit/notices';
import '#kit/ripple';
import { applySettings } from '#kit/theme';
import '#kit/uploadpill';
import { showAuth } from '#screens';
import { boot, dropSplash, loadMe } from './start/boot';
import { keepStartLink } from './start/deeplinks';
import { installHandlers } from './start/handlers';
import { guardMedia } from './start/insecure';
import './start/signout';

async function start(): Promise<void> {
  await tokenReady();
  const root = $('#app')!;
  const signIn = () => {
    dropSplash();
    return showAuth((me) => void boot(me));
  };
  if (!token) return signIn();

  const known = ls.get<Me | null>('me');
  if (known) {
    state.me = known;
    void boot();
  }
  try {
    if (known) await loadMe();
    else await boot(await api.get<Me>('/api/me'));
  } catch (error) {
    const { status, message } = error as { status?: number; message: string };
    // A refused token signs out and loads the page anew; that is on its way.
    if (status === 401) return;
    if (known) return status === 0 ? boot(undefined, true) : undefined;
    dropSplash();
    fill(
      root,
      html`<div class="empty start-fault">
        <span class="start-icon">📡</span><h3>Нет соединения</h3><p>${message}</p>
        <button class="btn primary">Повторить</button>
      </div>`,
    );
    $('.btn', root)!.onclick = () => location.reload();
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
void start();
