/*
 * Checks the profile fields of a request and writes accepted values into the changes object that
 * the 'me change' event carries. The new name must already be in changes when this listener runs,
 * because nothing here copies it from the body.
 */
import { LENGTHS } from '#common/limits';
import * as check from '../base/check';
import type { Service } from '../base/service';
import { bare, freeName } from '../people/names';
import { uploadedFace } from '../uploads/files';

/** Changes of one's own profile. */
export function editing(service: Service): void {
  service.events.on('me change', ({ me, body, changes }) => {
    if ('username' in body) {
      // A login that differs only in letter case skips freeName, so anna can become ANNA.
      const same = typeof body.username === 'string' && bare(body.username).toLowerCase() === me.username.toLowerCase();
      changes.username = same ? bare(body.username as string) : freeName(service.db, body.username, 'Логин');
    }
    if ('bio' in body) changes.bio = check.text(body.bio, 'О себе', LENGTHS.bio);
    if ('avatar' in body) changes.avatar = uploadedFace(service, body.avatar, /^image\//, 'Фото профиля');
    if ('cover' in body) changes.cover = uploadedFace(service, body.cover, /^image\//, 'Обложка');
    // The badge was given for the old name. The staff keeps theirs.
    if (changes.name !== undefined && changes.name !== me.name && me.verified && !me.is_admin) changes.verified = false;
  });
}
