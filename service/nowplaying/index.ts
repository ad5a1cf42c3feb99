import type { SessionRow } from '../auth/tables';
import * as check from '../base/check';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';

/** What people are listening to, for their profiles. */

interface NowPlayingRow {
  user_id: number;
  title: string;
  artist: string;
  track_id?: number | null;
  /** The device that plays. */
  session_id?: string;
}

declare module '../base/database' {
  interface Tables {
    now_playing: NowPlayingRow;
  }
}

const steps: Step[] = [
  `CREATE TABLE now_playing (
     user_id INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
     title TEXT NOT NULL,
     artist TEXT NOT NULL,
     track_id INTEGER
   );`,
  'ALTER TABLE now_playing ADD COLUMN session_id TEXT',
];

function start({ db, events, routes }: Service): void {
  /** A device stops playing. What another device of the user plays stays. */
  const fallSilent = ({ id, user_id }: SessionRow) =>
    void db.run`DELETE FROM now_playing WHERE user_id = ${user_id} AND session_id = ${id}`;

  routes.on('POST /api/me/now-playing', ({ me, session, body }) => {
    const title = check.text(body.title ?? '', 'Название', 1000);
    if (!title) return fallSilent(session);
    const artist = check.text(body.artist ?? '', 'Исполнитель', 1000);
    const track_id = body.track_id ? check.id(body.track_id, 'Трек') : null;
    db.put('now_playing', { user_id: me.id, title, artist, track_id, session_id: session.id });
  });

  // The end of the music may have been missed while the service was down. Clients that still play send it again.
  db.run`DELETE FROM now_playing`;
  events.on('device left', fallSilent);
}

export default { needs: ['people'], steps, start } satisfies Area;
