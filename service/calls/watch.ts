/*
 * Lets participants of a group call start, stop, pause and seek a common video. The state is the
 * `watch` field of the call's row, and both handlers change it through `set`, which stores it
 * first and then tells the room. `pos` belongs to the moment `at`, and frames also carry the
 * service's `now`, so a playing video with `pos` 30 and `at` ten seconds before `now` stands at 40
 * at rate 1.
 */
import type { WatchState } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import { secret } from '../base/secret';
import type { Service } from '../base/service';
import { faceOf } from '../people/records';
import { uploaded } from '../uploads/files';
import { passes } from './places';
import { hearRoom, type Participant, type Room, rowOf, tellRoom, tellState } from './rooms';

const LONGEST_TITLE = 200;

function filmOf(service: Service, { kind, src, title }: Body): Pick<WatchState, 'kind' | 'src' | 'title'> {
  const film = {
    kind: check.oneOf(kind, ['yt', 'file'] as const, 'Видео'),
    src: check.text(src, 'Видео', 2000, 1),
    title: check.text(title, 'Название', LONGEST_TITLE),
  };
  // A 'yt' source is a bare id of 6 to 20 letters, digits, `_` or `-`, not a link. A 'file' source
  // is a web address without spaces, or else an upload that the service finds.
  if (film.kind === 'yt' ? !/^[\w-]{6,20}$/.test(film.src) : !/^https?:\/\/\S+$/.test(film.src) && !uploaded(service, film.src))
    refuse(400, 'Это видео нельзя посмотреть вместе');
  return film;
}

/** Videos that participants watch together. Each change of the video or its position goes to all. */
export function watch(service: Service): void {
  /** Whether somebody is silenced. They can't control the video, and their player returns to the common position. */
  const isSilenced = (room: Room, { user, link, rights }: Participant): boolean => {
    // This check also sends a frame, so callers put it last in their conditions.
    const { watch = null } = rowOf(service, room);
    if (rights.timeout && link)
      service.realtime.pass([link], 'watch:state', { chat_id: room.id, watch, now: Date.now(), by: faceOf(service, user, user.id) });
    return !!rights.timeout;
  };
  const set = (room: Room, { user }: Participant, watch: WatchState | null, action?: string) => {
    // A null `watch` ends the common video.
    service.db.change('group_calls', rowOf(service, room), { watch });
    tellRoom(service, room, 'watch:state', (reader) => ({
      chat_id: room.id,
      watch,
      now: Date.now(),
      action,
      by: faceOf(service, user, reader),
    }));
  };

  hearRoom(service, 'watch:set', (room, me, body) => {
    // A frame without `src` stops the video, and does nothing if there is none.
    if (me.viewer || (!body.src && !rowOf(service, room).watch) || isSilenced(room, me)) return;
    const film = body.src ? filmOf(service, body) : undefined;
    // Others will see the title, so it must pass the chat's filters. `passes` tells the writer
    // about a refusal itself.
    if (film && !passes(service, room.id, me.user, film.title ?? '')) return;
    // Each start gets a new id, by which 'watch:ctl' recognises frames about an earlier video.
    if (film) set(room, me, { id: secret(9), ...film, playing: true, pos: 0, at: Date.now(), rate: 1 }, 'start');
    else set(room, me, null);
    // The call's record contains `watch`, so onlookers outside the call need the change too. A
    // mere move in 'watch:ctl' goes to the room only.
    tellState(service, room);
  });

  hearRoom(service, 'watch:ctl', (room, me, { id, playing, pos }) => {
    const { watch } = rowOf(service, room);
    // The frame may be about an earlier video.
    if (me.viewer || !watch || (id && id !== watch.id) || isSilenced(room, me)) return;
    // The negated range also refuses NaN, for which every comparison is false.
    if (typeof pos !== 'number' || !(pos >= 0 && pos < Number.POSITIVE_INFINITY)) refuse(400, 'Место в видео: неверное число');
    // `at` must change together with `pos`, or the time since the last change would be counted
    // twice.
    set(room, me, { ...watch, playing: !!playing, pos, at: Date.now() });
  });
}
