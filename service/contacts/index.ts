/*
 * Keeps each user's own labels and notes for other people in `contacts`, and starts the routes for
 * discovery and phone numbers beside its own. Routes that change a label write the row first and
 * then send the changed chat title to the owner's devices, since the title is worked out from what
 * is stored. Other areas get the contact's details through the `user record` event.
 */
import { LENGTHS } from '#common/limits';
import type { ContactEntry } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Seed } from '../base/seed';
import type { Area, Service } from '../base/service';
import { chatFaceFor } from '../chatlist/records';
import { type ChatRow, pairOf, secretPairOf } from '../chats/tables';
import { friendshipOf } from '../people/friendship';
import { userFor } from '../people/records';
import type { UserRow } from '../people/tables';
import { discovering } from './discovering';
import { phones } from './phone';
import { type ContactRow, steps } from './tables';

/** Labels for other people, and finding those of a phone book. */

const MOST = 3000;

function start(service: Service): void {
  const { db, events, realtime, routes } = service;
  discovering(service);
  phones(service);

  // Joins the stored label with the user as the owner sees them and with their friendship. A row
  // without a note gives an empty string. The cast relies on the foreign key, which removes
  // contacts together with their user.
  const entryOf = ({ owner_id, user_id, name, note = '' }: ContactRow): ContactEntry => {
    const user = userFor(service, db.get('users', user_id) as UserRow, owner_id);
    return { user: { ...user, friend: friendshipOf(service, owner_id, user_id) }, name, note };
  };

  // Resolves a user id from a request body. An unknown id is refused with 404 and the caller's own
  // with 400, so the code after it always has somebody else's row.
  const other = (me: UserRow, value: unknown): UserRow => {
    const user = db.get('users', check.id(value, 'Пользователь')) ?? refuse(404, 'Пользователь не найден');
    return user.id === me.id ? refuse(400, 'Себя в контакты не добавить') : user;
  };

  /** Sends the new name of a contact's chat to all devices of the user. */
  const tellName = (me: UserRow, id: number) => {
    // Two people can have an ordinary and a secret chat, each under its own pair key. Without
    // either, the loop sends nothing.
    const chats = db.all<ChatRow>`SELECT * FROM chats WHERE pair IN (${pairOf(me.id, id)}, ${secretPairOf(me.id, id)})`;
    for (const chat of chats) {
      const { title, peer } = chatFaceFor(service, chat, me.id);
      realtime.send([me.id], 'chat', { id: chat.id, title, peer });
    }
  };

  // Sorted here by Russian rules, because SQLite's default order compares bytes.
  routes.on('GET /api/contacts', ({ me }) =>
    db.all<ContactRow>`SELECT * FROM contacts WHERE owner_id = ${me.id}`
      .map(entryOf)
      .sort((one, another) => one.name.localeCompare(another.name, 'ru')),
  );

  routes.on('POST /api/contacts', ({ me, body }) => {
    const user = other(me, body.user_id);
    // An empty name falls back to the person's real one, cut to the length of a label.
    const name = check.text(body.name, 'Имя', LENGTHS.label) || user.name.slice(0, LENGTHS.label);
    db.put('contacts', { owner_id: me.id, user_id: user.id, name, note: check.text(body.note, 'Заметка', LENGTHS.note) });
    tellName(me, user.id);
  });

  routes.on('DELETE /api/contacts/:id', ({ me, id }) => {
    // Deleting a contact that isn't there sends no event.
    if (db.delete('contacts', me.id, id)) tellName(me, id);
  });

  // The key in the body makes a repeated request give the first answer again. `added` counts new
  // rows only, so people with a label don't add to it.
  routes.keyed('POST /api/contacts/bulk', ({ me, body }) => {
    let added = 0;
    for (const item of check.list(body.items, 'Контакты', MOST)) {
      const { user_id, name } = check.fields(item, 'Контакт');
      const user = other(me, user_id);
      // An existing label is never replaced by the phone book.
      if (db.get('contacts', me.id, user.id)) continue;
      // Names in phone books may be longer than labels here.
      const label = check.text(name, 'Имя', 1000).slice(0, LENGTHS.label) || user.name.slice(0, LENGTHS.label);
      db.add('contacts', { owner_id: me.id, user_id: user.id, name: label });
      tellName(me, user.id);
      added++;
    }
    return { added };
  });

  // Adds to a user's record what its reader has noted about them. `user.name` is the name from the
  // person's own row, so it stays available as `real_name` beside the label.
  events.on('user record', ({ record, user, reader }) => {
    const contact = db.get('contacts', reader, user.id);
    if (contact) Object.assign(record, { real_name: user.name, contact: true, contact_note: contact.note ?? '' });
  });
}

/** Contacts of the first data. */
const LABELS: Record<string, [name: string, note?: string]> = {
  stepan: ['Стёпа, лодки', 'Звонить до восьми, потом не берёт'],
  zhenya: ['Женя с курсов'],
  konstantin_p: ['Константин Преображенский'],
};

/**
 * Writes the rows directly, so no chat events are sent. People without a note in `LABELS` get
 * none.
 */
function seedContacts(seed: Seed): void {
  const owner_id = seed.user('anya').id;
  for (const [username, [name, note]] of Object.entries(LABELS))
    seed.service.db.add('contacts', { owner_id, user_id: seed.user(username).id, name, note });
}

export default { needs: ['people', 'friends'], steps, start, seed: seedContacts } satisfies Area;
