/*
 * Lets subscribers change videos, theme, status and name style, and decides who gets to see them.
 * Changes come in through the general profile update or the name style request, pass the same
 * check and are saved on the user. Listeners then add or hide the looks whenever a record is
 * built, so the end of a subscription needs no change to the saved values.
 */
import { LARGEST_FILE } from '#common/limits';
import { NAME_STYLES } from '#common/people/namestyles';
import { PROFILE_THEMES, STATUS_EMOJI } from '#common/people/profilelook';
import type { Me } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { tellOthers } from '../people/presence';
import { isClosed } from '../people/privacy';
import { meOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { uploaded } from '../uploads/files';
import { premiumUntil } from './term';

/** Looks of profiles for subscribers. They are kept when the subscription ends, but hidden until the next one. */
export function looks(service: Service): void {
  const { db, events, realtime, routes } = service;

  const video = (url: unknown): string => {
    // Type and size come from the stored upload, not from the request.
    const { file } = uploaded(service, url);
    if (!file.mime.startsWith('video/')) refuse(400, 'Нужен видеофайл');
    return file.size > LARGEST_FILE.look ? refuse(413, 'Видео слишком большое (максимум 30 МБ)') : (url as string);
  };
  const LOOKS: Record<string, (value: unknown) => string> = {
    avatar_video: video,
    cover_video: video,
    // Only own keys count, so a name such as "constructor", which any object inherits, is refused.
    profile_theme: (value) => check.oneOf(value, Object.keys(PROFILE_THEMES), 'Цвет профиля'),
    emoji_status: (value) => check.oneOf(value, STATUS_EMOJI, 'Эмодзи-статус'),
    name_style: (value) => check.oneOf(value, NAME_STYLES, 'Стиль ника'),
  };

  /** Checks a new look. Removing one needs no subscription. */
  const chosen = (me: UserRow, look: string, value: unknown): string | null => {
    // Only null removes a look; an empty string or undefined goes on to the checks.
    if (value === null) return null;
    if (!premiumUntil(service, me.id)) refuse(403, 'Доступно с Vantiro Premium');
    return LOOKS[look](value);
  };

  events.on('me change', ({ me, body, changes }) => {
    // Tests for the key, not the value, so that a null that removes a look is noticed. The name
    // style has its own request below.
    const found = ['avatar_video', 'cover_video', 'profile_theme', 'emoji_status'].filter((look) => look in body);
    // The check runs before the assignment, so a refused value never gets into the changes.
    for (const look of found) Object.assign(changes, { [look]: chosen(me, look, body[look]) });
  });

  routes.on('POST /api/me/name-style', ({ me, body }): Me => {
    const user = db.change('users', me, { name_style: chosen(me, 'name_style', body.style) });
    realtime.send([me.id], 'me:refresh', {});
    tellOthers(service, user);
    return meOf(service, user);
  });

  events.on('face record', ({ record, user }) => {
    const { avatar_video = null, name_style = null } = user;
    // Relies on the premium flag already set by the listener in term.ts. Without it the video and
    // name style are left out, while the status is blanked to null.
    if (record.premium) Object.assign(record, { avatar_video, name_style });
    else record.emoji_status = null;
  });
  events.on('user record', ({ record, user, reader }) => {
    const { profile_theme = null, cover_video = null } = user;
    if (record.premium && !isClosed(service, user, reader)) Object.assign(record, { profile_theme, cover_video });
  });
  // Shows the owner the saved looks even without a subscription, so that they can still be
  // removed.
  events.on('me record', ({ record, user }) => {
    const { avatar_video, cover_video, profile_theme, emoji_status } = user;
    record.premium_profile = { avatar_video, cover_video, profile_theme, emoji_status };
  });
}
