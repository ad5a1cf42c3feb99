import { bus } from '#core/bus';
import { checkUpdate } from './check';

const SIX_HOURS = 6 * 3_600_000;

// Looks for newer releases now and at intervals.
void checkUpdate();
if (window.QuorvexNative?.isDesktop) {
  bus.on('ws:desktop_update', () => void checkUpdate());
  setInterval(() => void checkUpdate(), SIX_HOURS);
} else bus.on('ws:app_update', (release) => void checkUpdate({ release }));
