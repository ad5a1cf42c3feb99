import { SERVER } from '#core/net/servers';
import { openOutside } from '#kit/outside';

/** The documentation for developers of bots. It lies on the service's address, which may not be the client's. */
export const openDocs = (): void => openOutside(`${SERVER || location.origin}/docs`);
