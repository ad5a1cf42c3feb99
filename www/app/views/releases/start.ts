import { after } from '#core/async';

// In a browser there is nothing to install.
if (window.QuorvexNative) after(1500, () => void import('./watch').catch(() => {}));
