/*
 * Sets up the friends area: its routes, people search, an index and the first data. The handlers
 * find the people concerned and check privacy, then leave changes to `askForFriendship` and
 * `endFriendship`, which also notify both sides. One row in `friends` stands for a request or a
 * friendship, depending on `accepted`, and the lists are sorted out from these rows.
 */
import type { FriendLists } from '#common/types';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { bondOf } from '../people/friendship';
import { allows } from '../people/privacy';
import { userFor } from '../people/records';
import type { FriendRow, UserRow } from '../people/tables';
import { askForFriendship, endFriendship } from './asking';
import { mayKnow } from './mayknow';
import { searching } from './searching';
import { seedFriends } from './seed';

const steps: Step[] = ['CREATE INDEX users_by_city ON users (city) WHERE city IS NOT NULL'];

/**
 * Compares by Russian alphabetical rules, not by character codes, which would put `ё` after `я`.
 */
const byName = (one: { name: string }, other: { name: string }): number => one.name.localeCompare(other.name, 'ru');

function start(service: Service): void {
  const { db, routes } = service;
  searching(service);

  const listsOf = (owner: number, reader: number): FriendLists => {
    const lists: FriendLists = { friends: [], incoming: [], outgoing: [] };
    // The CASE picks the other person of each row, whichever side the owner is on.
    const found = db.all<UserRow & FriendRow>`
      SELECT users.*, asked_by, accepted FROM friends
      JOIN users ON users.id = CASE asked_by WHEN ${owner} THEN user_id ELSE asked_by END
      WHERE asked_by = ${owner} OR user_id = ${owner}`;
    // For owner 1, a pending row asked by 1 is outgoing and one asked by 2 is incoming. The rest
    // pattern takes the friendship's columns off, leaving the user's row for `userFor`.
    for (const { asked_by, accepted, ...user } of found)
      lists[accepted ? 'friends' : asked_by === owner ? 'outgoing' : 'incoming'].push(userFor(service, user, reader));
    for (const list of Object.values(lists)) list.sort(byName);
    return lists;
  };

  routes.on('GET /api/friends', ({ me, query }) => {
    const id = Number(query.get('user_id') ?? me.id);
    if (id === me.id) return listsOf(me.id, me.id);
    const user = db.get('users', id) ?? refuse(404, 'Пользователь не найден');
    if (!allows(service, user, me.id, 'friends')) refuse(403, 'Пользователь скрыл список друзей');
    // Somebody else's pending requests are left out, even when their friends may be seen.
    return { friends: listsOf(id, me.id).friends };
  });

  routes.on('GET /api/friends/suggestions', ({ me }) => mayKnow(service, me));

  routes.on('POST /api/friends/:id', ({ me, id }) => askForFriendship(service, me, id));

  routes.on('DELETE /api/friends/:id', ({ me, id, body }) => {
    // An unknown id is passed over without an error.
    const other = db.get('users', id);
    // `request`: the client only wants to take a request back. If it was accepted meanwhile, the friendship stays.
    if (other && !(body.request && bondOf(service, me.id, id)?.accepted)) endFriendship(service, me, other);
  });
}

export default { needs: ['people', 'chats'], steps, start, seed: seedFriends } satisfies Area;
