/*
 * Shows a signed-in user the devices that hold a session and lets them end one, or all but the one
 * in use. Ending goes through the helpers in `sessions`, which delete the row and end the session
 * in realtime too.
 */
import type { DeviceSession } from '#common/records/settings';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { endSession, endSessions } from './sessions';
import type { SessionRow } from './tables';

/** Requests to list and end the user's sessions. */
export function devices(service: Service): void {
  const { db, routes } = service;

  routes.on('GET /api/sessions', ({ me, session }): DeviceSession[] => {
    // A session without a noted use sorts by its creation time.
    const found = db.all<SessionRow>`SELECT * FROM sessions WHERE user_id = ${me.id} ORDER BY coalesce(last_active, created_at) DESC`;
    return found.map(({ id, device, ip = '', created_at, last_active = created_at }) => ({
      id,
      device,
      ip,
      last_active,
      current: id === session.id,
    }));
  });

  routes.on('POST /api/sessions/terminate-others', ({ me, session }) => ({ terminated: endSessions(service, me.id, session) }));

  routes.on('DELETE /api/sessions/:device', ({ me, device }) => {
    const session = db.get('sessions', device);
    // A missing session and somebody else's get the same answer.
    if (session?.user_id !== me.id) refuse(404, 'Этот сеанс уже завершён');
    endSession(service, session);
  });
}
