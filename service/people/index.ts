/*
 * Serves the signed-in user's own settings: it reads and changes their profile, lists the people
 * named in their privacy exceptions and stores their chat folders. A profile change is checked
 * field by field, passed through an event so that other areas can add to it, written once, and
 * then announced to others and to the user's own clients. Folders skip that event and are
 * announced to the user alone.
 */
import { LENGTHS, mostOf } from '#common/limits';
import type { Folder, FolderRule } from '#common/types';
import * as check from '../base/check';
import { merged } from '../base/merged';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import { birthDate } from './birth';
import { presence, tellOthers } from './presence';
import { changedPrivacy } from './privacy';
import { faceOf, meOf, userFor } from './records';
import { seedPeople } from './seed';
import { steps, type UserRow } from './tables';

/**
 * The stored order comes from this list and not from the request: ['bot', 'private', 'bot'] is
 * kept as ['private', 'bot'], and an unknown word is dropped without an error.
 */
const RULES: FolderRule[] = ['private', 'group', 'channel', 'bot', 'unread'];

function folder(value: unknown): Folder {
  const { id, name, emoji, chats, types } = check.fields(value, 'Папка');
  const rules = check.list(types ?? [], 'Правила папки', 10);
  return {
    id: check.text(id, 'Папка', 32, 1),
    name: check.text(name, 'Название папки', LENGTHS.folder, 1),
    emoji: check.text(emoji, 'Значок папки', 32),
    chats: check.ids(chats, 'Чаты папки', 1000),
    types: RULES.filter((rule) => rules.includes(rule)),
  };
}

function start(service: Service): void {
  const { db, events, realtime, routes } = service;
  presence(service);

  routes.on('GET /api/me', ({ me, session }) => meOf(service, me, session));

  routes.on('PATCH /api/me', ({ me, body }) => {
    // Only keys present in the body become changes, so an absent field keeps its stored value. An
    // empty city is stored as null.
    const changes: Partial<UserRow> = {
      ...('name' in body && { name: check.text(body.name, 'Имя', LENGTHS.fullName, 1) }),
      ...('gender' in body && { gender: check.oneOf(body.gender, ['m', 'f'], 'Пол') }),
      ...('birth_date' in body && { birth_date: birthDate(body.birth_date) }),
      ...('city' in body && { city: check.text(body.city, 'Город', LENGTHS.city) || null }),
      ...('privacy' in body && { privacy: changedPrivacy(me, body.privacy) }),
    };
    // Has to come before the write, since handlers add their fields to this same `changes` object.
    events.tell('me change', { me, body, changes });
    const user = db.change('users', me, changes);
    // Gets the row returned by the write, so that presence is worked out under the new privacy
    // rules.
    tellOthers(service, user);
    realtime.send([me.id], 'me:refresh', {});
    return meOf(service, user);
  });

  /** The people whom somebody has excepted from their rules. */
  routes.on('GET /api/me/privacy/exceptions', ({ me }) => {
    // An id without a user row turns into an empty array, which `flatMap` drops.
    const peopleOf = (ids: number[]) => ids.flatMap((id) => db.get('users', id) ?? []).map((user) => userFor(service, user, me.id));
    const rules = Object.entries(me.privacy?.exc ?? {});
    return Object.fromEntries(rules.map(([rule, { allow, deny }]) => [rule, { allow: peopleOf(allow), deny: peopleOf(deny) }]));
  });

  routes.on('PUT /api/me/folders', ({ me, body }) => {
    const wanted = merged(body, { folders: me.folders ?? [] });
    const folders = check.list(wanted.folders, 'Папки', 30).map(folder);
    // With a limit of 10 and 14 folders already stored, 14 still pass and 15 are refused.
    const most = mostOf('folders', faceOf(service, me).premium);
    // After a subscription ends, more folders than allowed may be left: these stay.
    if (folders.length > Math.max(most, me.folders?.length ?? 0)) refuse(403, `Можно создать до ${most} папок`);
    db.change('users', me, { folders });
    realtime.send([me.id], 'me:refresh', {});
    return { folders };
  });
}

export default { steps, start, seed: seedPeople } satisfies Area;
