import { opens } from '#kit/opens';

/** The page for choosing a server region and a proxy. */
export const proxyPage = opens(async () => (await import('./page')).proxyPage);

/** Asks whether to use the proxy of a link. Takes the whole link or only its query. */
export const offerProxy = opens(async () => (await import('./proxy')).offerProxy);
