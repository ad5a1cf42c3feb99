/*
 * Lets a device open a poll, fetch frames, send its own and close it over plain HTTP, handing each
 * request with its session to `realtime`.
 */
import type { Service } from './service';

/** The realtime channel for devices on whose networks WebSockets fail. */
export function channel({ realtime, routes }: Service): void {
  routes.on('POST /rt/open', ({ session }) => realtime.openPoll(session));
  routes.on('GET /rt/poll', ({ session, query, response }) => realtime.nextFrames(session, query, response));
  routes.on('POST /rt/send', ({ session, query, body }) => realtime.receiveAll(session, query.get('sid'), body));
  routes.on('POST /rt/close', ({ session, query }) => realtime.closePoll(session, query.get('sid')));
}
