import { after } from '#core/async';
import { untilLoaded } from '#core/net/untilanswered';

// In a browser there is nothing to install.
if (window.QuorvexNative) after(1500, () => void untilLoaded(() => import('./watch')));
