import { opens } from '#kit/opens';

/** Which server the application talks to, and the proxy through which it does. */
export const proxyPage = opens(async () => (await import('./page')).proxyPage);

/** Offers the proxy that a link names. Takes the whole link, or what follows its question mark. */
export const offerProxy = opens(async () => (await import('./proxy')).offerProxy);
