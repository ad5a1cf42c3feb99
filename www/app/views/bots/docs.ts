import { SERVER } from '#core/net/servers';
import { openOutside } from '#kit/outside';

/** The service's own page about its interface for bots. The client may lie elsewhere than the service. */
export const openDocs = (): void => openOutside(`${SERVER || location.origin}/docs`);
