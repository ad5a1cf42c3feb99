import * as check from '../base/check';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';

/** What people listen to at the moment, for those who look at their profiles. */

interface NowPlayingRow {
  user_id: number;
  title: string;
  artist: string;
  track_id?: number | null;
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
];

function start({ db, events, routes }: Service): void {
  routes.on('POST /api/me/now-playing', ({ me, body }) => {
    const title = check.text(body.title ?? '', 'Название', 1000);
    if (!title) return void db.delete('now_playing', me.id);
    const artist = check.text(body.artist ?? '', 'Исполнитель', 1000);
    const track_id = body.track_id ? check.id(body.track_id, 'Трек') : null;
    db.put('now_playing', { user_id: me.id, title, artist, track_id });
  });

  // Whoever has gone can't tell that the music ended.
  events.on('presence', ({ user_id, online }) => {
    if (!online) db.delete('now_playing', user_id);
  });
}

export default { needs: ['people'], steps, start } satisfies Area;
