import { after } from '#core/async';
import { untilLoaded } from '#core/net/untilanswered';

// Browsers always load the newest version.
if (window.QuorvexNative) after(1500, () => void untilLoaded(() => import('./watch')));
