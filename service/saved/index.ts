/*
 * Sorts a user's saved messages into folders and lists them by folder or by tag. Saved messages
 * are ordinary messages in the user's private chat with themselves, and a folder is just an id in
 * their `saved_folder` column. Folder ids from requests pass through `own`, which refuses those of
 * other users, and reads are limited by the condition from `notesOf`. Changes to the folders are
 * stored first, then announced to the user's devices, and answered with fresh counts from
 * `metaOf`.
 */
import { LENGTHS } from '#common/limits';
import type { SavedMeta } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { OwnCall } from '../base/routes';
import type { Area, Service } from '../base/service';
import type { Sql } from '../base/sql';
import type { Step } from '../base/steps';
import { privateChat, tellReaders } from '../chats/members';
import { seenMessage } from '../messages/access';
import { messageFor, messageForEach } from '../messages/records';
import type { MessageRow } from '../messages/tables';
import { visibleTo } from '../messages/visible';
import type { UserRow } from '../people/tables';

/** Folders and tags of the saved messages. */

interface FolderRow {
  id: number;
  user_id: number;
  name: string;
  emoji: string;
}

/**
 * Makes `saved_folders` known to typed calls such as `db.get` and `db.add`. This has no effect at
 * run time; the table itself comes from `steps`.
 */
declare module '../base/database' {
  interface Tables {
    saved_folders: FolderRow;
  }
}

/**
 * AUTOINCREMENT never hands out an id again, so an old id left in a draft can't come to mean a
 * newer folder. The index on messages covers just those that lie in a folder.
 */
const steps: Step[] = [
  `CREATE TABLE saved_folders (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     name TEXT NOT NULL,
     emoji TEXT NOT NULL
   );
   CREATE INDEX saved_folders_by_user ON saved_folders (user_id);
   CREATE INDEX messages_by_folder ON messages (saved_folder) WHERE saved_folder IS NOT NULL`,
];

const MOST_FOLDERS = 50;
/**
 * A folder or tag with more notes than this shows its newest ones.
 */
const MOST_NOTES = 500;

function start(service: Service): void {
  const { db, events, realtime, routes } = service;

  const own = (id: unknown, me: UserRow): FolderRow => {
    const folder = db.get('saved_folders', check.id(id, 'Папка'));
    // A folder of another user gets the same answer as a missing one, so the reply doesn't tell
    // whether the id exists.
    return folder?.user_id === me.id ? folder : refuse(404, 'Такой папки нет');
  };

  /** The chat with the user's saved messages, and a condition for those not deleted. */
  const notesOf = (me: UserRow): { chat: number; seen: Sql } => {
    const chat = privateChat(service, me.id, me.id);
    return { chat: chat.id, seen: visibleTo(service, chat, db.get('members', chat.id, me.id)) };
  };

  // Counts just what the user can still see, so a deleted note leaves both its folder's count and
  // its tags. Tags come by use, then by name, up to 50.
  const metaOf = (me: UserRow): SavedMeta => {
    const { chat, seen } = notesOf(me);
    return {
      folders: db.all`
        SELECT id, name, emoji, (SELECT count(*) FROM messages WHERE saved_folder = saved_folders.id AND ${seen}) AS count
        FROM saved_folders WHERE user_id = ${me.id} ORDER BY id`,
      tags: db.all`
        SELECT tag, count(*) AS count FROM tags JOIN messages ON messages.id = message_id
        WHERE tags.chat_id = ${chat} AND ${seen} GROUP BY tag ORDER BY count(*) DESC, tag LIMIT 50`,
    };
  };
  routes.on('GET /api/saved/meta', ({ me }) => metaOf(me));

  routes.on('GET /api/saved/messages', ({ me, query }) => {
    const { chat, seen } = notesOf(me);
    const tag = query.get('tag');
    // A tag goes first: if the query names a folder too, the folder is ignored. The folder's SQL
    // has no condition on the chat, so `own` is what keeps other people's notes out.
    const found = tag
      ? db.all<MessageRow>`
          SELECT messages.* FROM tags JOIN messages ON messages.id = message_id
          WHERE tags.chat_id = ${chat} AND tag = ${tag.toLowerCase()} AND ${seen} ORDER BY message_id DESC LIMIT ${MOST_NOTES}`
      : db.all<MessageRow>`
          SELECT * FROM messages WHERE saved_folder = ${own(check.number(query.get('folder'), 0), me).id} AND ${seen} ORDER BY id DESC LIMIT ${MOST_NOTES}`;
    return found.map((message) => messageFor(service, message, me.id));
  });

  /** Tells all devices of the user to load the folders again. */
  const tellFolders = (me: UserRow) => realtime.send([me.id], 'saved:folders', {});

  const make = ({ me, body }: OwnCall): void => {
    const name = check.text(body.name, 'Название', LENGTHS.savedFolder, 1);
    const emoji = check.text(body.emoji, 'Значок', 16) || '📁';
    // Checked before the folder is added: with 49 folders one more is allowed, with 50 it is
    // refused.
    if (metaOf(me).folders.length >= MOST_FOLDERS) refuse(400, `Папок может быть не больше ${MOST_FOLDERS}`);
    db.add('saved_folders', { user_id: me.id, name, emoji });
    tellFolders(me);
  };
  // `make` returns nothing; the last argument builds the answer.
  routes.keyed('POST /api/saved/folders', make, (_, { me }) => metaOf(me));
  routes.on('PATCH /api/saved/folders/:id', ({ me, id, body }) => {
    db.change('saved_folders', own(id, me), { name: check.text(body.name, 'Название', LENGTHS.savedFolder, 1) });
    tellFolders(me);
    return metaOf(me);
  });
  routes.on('DELETE /api/saved/folders/:id', ({ me, id }) => {
    // `own` refuses before anything is written, so the update below runs just for a folder of this
    // user.
    db.delete('saved_folders', own(id, me).id);
    // The notes outlive their folder. Without this they would keep the id of a folder that is
    // gone.
    db.run`UPDATE messages SET saved_folder = NULL WHERE saved_folder = ${id}`;
    tellFolders(me);
    return metaOf(me);
  });

  routes.on('POST /api/messages/:id/saved-folder', ({ me, id, body }) => {
    const { message, chat } = seenMessage(service, id, me);
    if (!chat.saved) refuse(400, 'В папки раскладывают только «Избранное»');
    // An explicit null takes the message out of its folder. A missing `folder_id` isn't null, so
    // it goes through the id check in `own`.
    const saved_folder = body.folder_id === null ? null : own(body.folder_id, me).id;
    tellReaders(service, message, 'message_edit', messageForEach(service, db.change('messages', message, { saved_folder })));
  });

  // If the folder was deleted meanwhile, maybe on another device, the message goes to the others.
  events.on('sending', ({ draft }) => {
    // The same comparison drops a folder that belongs to somebody else. The message is still sent,
    // just without a folder.
    if (draft.saved_folder && db.get('saved_folders', draft.saved_folder)?.user_id !== draft.sender_id) draft.saved_folder = undefined;
  });
}

export default {
  needs: ['messages', 'search'],
  steps,
  start,
  seed(seed) {
    const { db } = seed.service;
    const { id: user_id } = seed.user('anya');
    const chat = privateChat(seed.service, user_id, user_id).id;
    for (const [emoji, name, words] of [
      ['🍳', 'Рецепты', 'Рецепт'],
      ['🛒', 'Покупки', 'Купить'],
      ['💡', 'Идеи', ''],
    ]) {
      const { id } = db.add('saved_folders', { user_id, name, emoji });
      // The whole pattern is one parameter: 'Купить%' takes the notes that begin with that word.
      if (words) db.run`UPDATE messages SET saved_folder = ${id} WHERE chat_id = ${chat} AND text LIKE ${`${words}%`}`;
    }
  },
} satisfies Area;
