/*
 * Keeps one current activity for each person, in a table and with a timer for its end. The routes
 * check what is sent and pass it to set, which replaces the row and its timer and then tells the
 * people online who share a server. Reading goes through activityOf, which also fills the person's
 * own record.
 */
import { LENGTHS } from '#common/limits';
import type { ActivityStatus } from '#common/types';
import * as check from '../base/check';
import type { Area, Service } from '../base/service';
import type { UserRow } from '../people/tables';

/** What people are doing at the moment. A status that they have chosen hides the one that their device detects. */

interface ActivityRow extends ActivityStatus {
  user_id: number;
  /**
   * In ms since 1970; without it the status has no end.
   */
  until?: number;
}

/**
 * Adds the row to the types of the shared database; the table itself comes from the steps below.
 */
declare module '../base/database' {
  interface Tables {
    activities: ActivityRow;
  }
}

declare module '../base/timers' {
  interface Due {
    'activity over': { user_id: number };
  }
}

const KINDS = ['play', 'listen', 'watch', 'stream', 'custom'] as const;
const HOUR = 3_600_000;
/** A detected game ends after so many ms. The client repeats it every two minutes. */
const AUTO = 6 * 60_000;

/**
 * Compares the time itself, so a status that is over stays hidden even before its timer has
 * deleted the row.
 */
export function activityOf({ db }: Service, userId: number): ActivityStatus | null {
  const row = db.get('activities', userId);
  return row && (!row.until || row.until > Date.now()) ? { kind: row.kind, name: row.name, auto: !!row.auto } : null;
}

function start(service: Service): void {
  const { db, events, realtime, routes, timers } = service;

  /** Sends somebody's status to everybody who shares a server with them. */
  const tellActivity = (user_id: number) => {
    // Finds who shares a chat marked as server with the person, limited to those connected now.
    // DISTINCT keeps somebody with several servers in common from appearing twice.
    const others = db.values<number>`
      SELECT DISTINCT theirs.user_id FROM members AS own
      JOIN chats ON chats.id = own.chat_id AND server
      JOIN members AS theirs ON theirs.chat_id = own.chat_id
      WHERE own.user_id = ${user_id} AND theirs.user_id IN (SELECT value FROM json_each(${realtime.connected()}))`;
    // The person is added too, so that their own connections learn of the change even without a
    // common server.
    realtime.send(new Set([user_id, ...others]), 'user:activity', { user_id, activity: activityOf(service, user_id) });
  };
  const set = (me: UserRow, status: ActivityStatus | null, length?: number) => {
    // Comes first, or the timer of the previous status would end the new one too early.
    timers.cancel('activity over', me.id);
    if (!status?.name) db.delete('activities', me.id);
    else {
      // A length of 0 counts like none: no end and no timer.
      const until = length ? Date.now() + length : undefined;
      db.put('activities', { user_id: me.id, ...status, until });
      if (until) timers.set('activity over', until, { user_id: me.id }, me.id);
    }
    // Must follow the change, as tellActivity reads the status from the table again.
    tellActivity(me.id);
    return { activity: activityOf(service, me.id) };
  };

  timers.on('activity over', ({ user_id }) => {
    db.delete('activities', user_id);
    tellActivity(user_id);
  });
  events.on('me record', ({ record, user }) => {
    record.activity = activityOf(service, user.id);
  });

  routes.on('GET /api/me/activity', ({ me }) => ({ activity: activityOf(service, me.id) }));
  routes.on('POST /api/me/activity', ({ me, body }) => {
    const kind = check.oneOf(body.kind, KINDS, 'Статус');
    // At most a day: 48 hours become 24, which is 86,400,000 ms.
    const hours = Math.min(check.id(body.hours, 'Сколько показывать'), 24);
    return set(me, { kind, name: check.text(body.name, 'Статус', LENGTHS.activity), auto: false }, hours * HOUR);
  });
  routes.on('DELETE /api/me/activity', ({ me }) => void set(me, null));
  routes.on('POST /api/me/activity/auto', ({ me, body }) => {
    const known = activityOf(service, me.id);
    // A chosen status wins: it is returned as it is, and the detected game isn't stored.
    if (known && !known.auto) return { activity: known };
    const name = check.text(body.name, 'Игра', LENGTHS.activity);
    // The client repeats the game without its name to prolong the status.
    if (!name && !known) return { activity: null };
    return set(me, { kind: 'play', name, auto: true }, AUTO);
  });
}

export default {
  needs: ['chats'],
  steps: [
    `CREATE TABLE activities (
       user_id INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
       kind TEXT NOT NULL,
       name TEXT NOT NULL,
       auto BOOL,
       until INTEGER
     )`,
  ],
  start,
} satisfies Area;
