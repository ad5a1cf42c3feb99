import { bus } from '#core/bus';
import { checkUpdate } from './check';

const SIX_HOURS = 6 * 3_600_000;

// The program looks for newer releases by itself from now on.
void checkUpdate();
if (window.QuorvexNative?.isDesktop) {
  bus.on('ws:desktop_update', () => void checkUpdate());
  setInterval(() => void checkUpdate(), SIX_HOURS);
} else bus.on('ws:app_update', (release) => void checkUpdate({ release }));
