import type { Link } from '../../base/realtime';
import type { Service } from '../../base/service';
import type { PairCallRow } from '../tables';
import { PairCall, pairCallsOf } from './call';

declare module '../../base/timers' {
  interface Due {
    /** `at` is when the connection was lost. */
    'call line lost': { id: string; at?: number };
  }
}

/** Keeps calls while a window is offline, also during a restart. */
export function followLines(service: Service): void {
  const { db, events, realtime, timers } = service;
  const calls = pairCallsOf(service);

  // After a restart, both windows reconnect to their call.
  for (const { id, from_id, from_session, to_id, to_session, video, since, over } of db.all<PairCallRow>`SELECT * FROM pair_calls`) {
    const from = { user_id: from_id, session: from_session, links: new Set<Link>() };
    const to = { user_id: to_id, session: to_session, links: new Set<Link>() };
    const call = Object.assign(new PairCall(service, id, from, to, !!video), { since, over });
    if (!over) call.loseLine();
  }

  events.on('disconnected', (link) => {
    for (const call of calls.values()) {
      const side = call.sides.find(({ links }) => links.delete(link));
      if (side?.window !== link || call.over) continue;
      side.window = undefined;
      // A device that was signed out won't come back.
      if (!db.get('sessions', link.session.id)) call.end('hangup', 'cancelled');
      else call.loseLine();
    }
  });
  timers.on('call line lost', ({ id, at }) => {
    const call = calls.get(id);
    if (call && !call.over) call.end('lost', 'cancelled', undefined, at);
  });

  events.on('connected', (link) => {
    for (const call of calls.values()) {
      const { id, from, to, since, over } = call;
      const side = call.sides.find(({ session }) => session === link.session.id);
      if (over) {
        if (side) realtime.pass([link], 'call:end', { call_id: id, reason: over });
        continue;
      }
      if (!since && to.user_id === link.session.user_id) call.ring([link]);
      if (!side) continue;
      side.links.add(link);
      // The caller may have missed the frame.
      if (side === from && since) realtime.pass([link], 'call:accepted', { call_id: id });
    }
  });
}
