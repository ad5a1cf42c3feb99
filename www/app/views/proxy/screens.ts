/** Which server the application talks to, and the proxy through which it does. */
export const proxyPage = async (): Promise<void> => (await import('./page')).proxyPage();

/** Offers the proxy that a link names. Takes the whole link, or what follows its question mark. */
export const offerProxy = async (link: string): Promise<void> => (await import('./proxy')).offerProxy(link);
