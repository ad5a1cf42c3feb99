/*
 * Checks locations before they are sent and keeps live ones moving until they end. A live location
 * exists twice: its media in the message, which readers see, and a row in `live_places`, which
 * decides whether it still runs. The row appears once the message is posted, and moving or
 * stopping requires it to be unexpired. Changes to the media go through one function that also
 * tells the readers. A stop, whether asked for or caused by a block, deletes the row and marks the
 * message.
 */
import type { LocationMedia } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { tellReaders } from '../chats/members';
import { ownMessage } from '../messages/access';
import { messageFor, messageForEach } from '../messages/records';
import type { MessageRow } from '../messages/tables';
import type { UserRow } from '../people/tables';

/** Locations in messages: fixed ones, and live ones that move for some time. */

interface LivePlaceRow {
  message_id: number;
  user_id: number;
  /**
   * In milliseconds since 1970, as `Date.now()` gives it, while the periods below are in seconds.
   */
  until: number;
}

declare module '../base/database' {
  interface Tables {
    live_places: LivePlaceRow;
  }
}

/**
 * The row goes away together with its message, so a deleted message can't stay in somebody's list
 * of running locations.
 */
const steps: Step[] = [
  `CREATE TABLE live_places (
     message_id INTEGER PRIMARY KEY REFERENCES messages ON DELETE CASCADE,
     user_id INTEGER NOT NULL,
     until INTEGER NOT NULL
   );
   CREATE INDEX live_places_by_user ON live_places (user_id);`,
];

/** In seconds. */
const PERIODS = [900, 3600, 28_800];

/**
 * Numbers in strings are refused, and so is NaN, because its comparison with `max` is false. The
 * limits themselves are allowed: 90 passes as a latitude, 90.1 doesn't.
 */
function coordinate(value: unknown, max: number): number {
  return typeof value === 'number' && Math.abs(value) <= max ? value : refuse(400, 'Не удалось определить место');
}

/** The position that a device has sent. */
const pointOf = ({ lat, lng, accuracy }: Body): LocationMedia => ({
  lat: coordinate(lat, 90),
  lng: coordinate(lng, 180),
  accuracy: typeof accuracy === 'number' && accuracy >= 0 ? Math.round(accuracy) : undefined,
});

function checkPlace(_: Service, sent: Body): LocationMedia {
  const place = { ...pointOf(sent), title: check.text(sent.title, 'Место', 200) || undefined };
  const { live_period: period } = sent;
  // Without a period, or with 0, the location is a fixed one and gets none of the live fields.
  if (!period) return place;
  if (!PERIODS.includes(period as number)) refuse(400, 'Трансляция геопозиции: такого срока нет');
  const now = Date.now();
  // The end is fixed here by the clock of the service: a period of 900 gives `until` = now +
  // 900,000 ms. Later moves don't prolong it.
  return { ...place, live: true, period: period as number, until: now + (period as number) * 1000, updated: now };
}

function start(service: Service): void {
  const { db, events, routes } = service;

  events.on('sending', ({ draft }) => {
    const { live, lat, lng, accuracy } = (draft.media ?? {}) as LocationMedia;
    // A forwarded copy shows the position, but doesn't move.
    if (live && draft.forward_from) draft.media = { lat, lng, accuracy };
  });

  // A forwarded copy has lost `live` in the handler above, so it gets no row and can't be moved.
  // The row is also skipped when the message has no sender.
  events.on('posted', ({ message }) => {
    const { live, until = 0 } = (message.media ?? {}) as LocationMedia;
    if (live && message.sender_id) db.put('live_places', { message_id: message.id, user_id: message.sender_id, until });
  });

  const change = (message: MessageRow, media: LocationMedia, me: UserRow) => {
    // The new fields are laid over the old ones, so `until` and `period` survive a move. A move
    // without accuracy overwrites the old value with undefined, so an outdated accuracy isn't kept
    // for a new point.
    const changed = db.change('messages', message, { media: { ...(message.media as LocationMedia), ...media } });
    tellReaders(service, message, 'message_edit', messageForEach(service, changed));
    return messageFor(service, changed, me.id);
  };

  /** The message of a live location that this person is sharing. */
  const running = (id: number, me: UserRow): MessageRow => {
    const { message } = ownMessage(service, id, me);
    if (message.sender_id !== me.id) refuse(403, 'Это не ваша трансляция');
    // A missing row counts as an end at 0, so a stopped location and an expired one get the same
    // 410.
    if ((db.get('live_places', id)?.until ?? 0) < Date.now()) refuse(410, 'Трансляция уже закончилась');
    return message;
  };

  routes.on('POST /api/messages/:id/location', ({ me, id, body }) => {
    change(running(id, me), { ...pointOf(body), updated: Date.now() }, me);
    // The id may have changed since the device got it.
    return { id };
  });

  const stop = (message: MessageRow, me: UserRow) => {
    // Without its row, the location fails the check in `running`, so neither a move nor a second
    // stop gets through.
    db.delete('live_places', message.id);
    return change(message, { stopped: true }, me);
  };
  routes.on('POST /api/messages/:id/location/stop', ({ me, id }) => stop(running(id, me), me));

  // The position also ends in their common groups: it can't be hidden from a single reader.
  events.on('blocked', ({ by, other, chats }) => {
    // AND binds tighter than OR. In the given `chats` this finds running locations of any sender;
    // elsewhere it finds those of the person who blocks, in chats where the other one is a member.
    const shown = db.all<MessageRow>`
      SELECT messages.* FROM live_places JOIN messages ON messages.id = message_id
      WHERE until > ${Date.now()}
        AND (chat_id IN (SELECT value FROM json_each(${chats}))
          OR sender_id = ${by.id} AND chat_id IN (SELECT chat_id FROM members WHERE user_id = ${other.id}))`;
    for (const message of shown) stop(message, by);
  });

  routes.on('GET /api/me/live-locations', ({ me }) => {
    // This clears expired rows of all users, not just of the one who asks, so the list below needs
    // no check of the time.
    db.run`DELETE FROM live_places WHERE until < ${Date.now()}`;
    return { list: db.all<LivePlaceRow>`SELECT message_id AS id, until FROM live_places WHERE user_id = ${me.id}` };
  });
}

export default {
  needs: ['messages'],
  steps,
  start,
  kinds: { location: { check: checkPlace } },
  notes: {
    place: (_, value) => {
      // For "59.9 30.3 Старый парк" the first two words become numbers and the rest is joined into
      // the title "Старый парк".
      const [lat, lng, ...title] = value.split(' ');
      return ['location', { lat: Number(lat), lng: Number(lng), title: title.join(' ') }];
    },
    /** A live location for the next hours. */
    walk: (_, value) => {
      const [lat, lng] = value.split(' ').map(Number);
      return ['location', { lat, lng, accuracy: 12, live_period: 28_800 }];
    },
  },
} satisfies Area;
