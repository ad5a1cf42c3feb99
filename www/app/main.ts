import { after, ignore } from '#core/async';
import { databaseWakes } from '#core/device/database';
import '#core/device/installprompt';
import { ls } from '#core/ls';
import { token, tokenReady } from '#core/net/session';
import { checkMe } from '#core/records';
import { applySettings } from '#kit/theme';
import { dropSplash, showStartFault, showStorageFault } from './start/fault';
import './start/renew';
import { keepStartLink } from './start/startlink';
import { showAuth } from './views/auth/screens';

/** The application without the sign-in. The sign-in page loads it while the user types. */
const loadApp = () => import('./start/app');

async function start(): Promise<void> {
  const known = checkMe(ls.get('me'));
  if (known) void loadApp().catch(ignore);
  await Promise.all([tokenReady(), looks]);
  if (token) return (await loadApp()).startSignedIn(known);
  const signIn = () => {
    dropSplash();
    after(500, () => void loadApp().catch(ignore));
    return showAuth((me) => void loadApp().then(({ boot }) => boot(me), showStartFault));
  };
  await (known && databaseWakes() ? showStorageFault(signIn) : signIn());
}

if (navigator.userAgent.includes('QuorvexApp/')) document.documentElement.classList.add('android-ime');
const looks = applySettings();
// On pages over plain http, browsers have no camera and microphone. This explains it when they are needed.
if (!isSecureContext && !navigator.mediaDevices) void import('./start/insecure').then(({ guardMedia }) => guardMedia());
keepStartLink();
start().catch(showStartFault);
