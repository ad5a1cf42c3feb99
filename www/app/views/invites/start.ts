/*
 * Loads the notice code only once a join request arrives, then hands it that request.
 */
import { bus } from '#core/bus';

bus.on('ws:join_request', (request) => void import('./notice').then(({ tellRequest }) => tellRequest(request)));
