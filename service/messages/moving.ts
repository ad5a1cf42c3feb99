import type { Service } from '../base/service';
import { Sql, sound } from '../base/sql';

declare module '../base/service' {
  interface Happenings {
    /**
     * Messages have got new ids: the table `moved` has each `old` one with its `new` one. Foreign keys are up to date already.
     * Areas that keep ids elsewhere change them in this event.
     */
    moved: { chat_id: number };
  }
}

/** A temporary table: it belongs to this connection and ends with it. */
export const moving = ({ db }: Service): void =>
  db.define('CREATE TEMP TABLE IF NOT EXISTS moved (old INTEGER PRIMARY KEY, new INTEGER NOT NULL)');

/** The current id of a message. Devices may still send an earlier one, after they were offline or from an open page. */
export const numberNow = ({ db }: Pick<Service, 'db'>, id: number): number => db.get('renumbered', id)?.message_id ?? id;

/**
 * Gives messages of a chat higher, unused ids, to make room for older ones: messages are sorted by id. The newest move first, so
 * that the order is right at each step.
 */
export function moveMessages({ db, events }: Service, chat_id: number, moves: [from: number, to: number][]): void {
  if (!moves.length) return;
  db.run`PRAGMA defer_foreign_keys = ON`;
  db.run`DELETE FROM moved`;
  db.run`INSERT INTO moved SELECT value ->> 0, value ->> 1 FROM json_each(${moves})`;
  // Setting `text` fires the trigger of the word index, which has the old id.
  db.run`UPDATE messages SET id = (SELECT new FROM moved WHERE old = id), text = text WHERE id IN (SELECT old FROM moved)`;
  const references = db.all<{ name: string; field: string }>`
    SELECT tables.name, keys."from" AS field FROM sqlite_master AS tables, pragma_foreign_key_list(tables.name) AS keys
    WHERE tables.type = 'table' AND keys."table" = 'messages'`;
  for (const { name, field } of references) {
    const follow = `UPDATE ${name} SET ${field} = (SELECT new FROM moved WHERE old = ${field}) WHERE ${field} IN (SELECT old FROM moved)`;
    db.run`${new Sql([follow], [])}`;
  }
  db.run`INSERT INTO renumbered SELECT old, new FROM moved`;
  db.run`UPDATE chats SET renumbered = ${moves[0][1]} WHERE id = ${chat_id}`;
  db.run`
    UPDATE messages SET reply = json_set(reply, '$.id', (SELECT new FROM moved WHERE old = reply ->> 'id'))
    WHERE chat_id = ${chat_id} AND reply IS NOT NULL AND ${sound('reply')} ->> 'id' IN (SELECT old FROM moved)`;
  db.run`UPDATE chats SET pinned_id = (SELECT new FROM moved WHERE old = pinned_id) WHERE id = ${chat_id} AND pinned_id IN (SELECT old FROM moved)`;
  // The last message that a member has read may be deleted by now.
  const [first, last] = [moves[0][0], moves[0][1]];
  db.run`
    UPDATE members SET read = (SELECT new FROM moved WHERE old <= read ORDER BY old DESC LIMIT 1)
    WHERE chat_id = ${chat_id} AND read >= ${first} AND read < ${last}`;
  events.tell('moved', { chat_id });
}
