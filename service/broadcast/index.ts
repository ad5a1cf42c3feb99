/*
 * Lets administrators write to everybody through a post in the service's own channel, with a copy
 * in the common chat if they want one. A row in `broadcasts` ties the two messages together, so
 * that later editing and deleting reach both. The channel takes in the existing people when it is
 * made; from then on, the listener for `signed up` adds those who come later.
 */
import { readFileSync } from 'node:fs';
import { join as pathOf } from 'node:path';
import { LENGTHS } from '#common/limits';
import { filesOf } from '#common/messages/content';
import { pictureSize } from '#common/pictures';
import type { Broadcast } from '#common/records/admin';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import { countMembers } from '../chatlist/records';
import { join, tellReaders } from '../chats/members';
import type { ChatRow } from '../chats/tables';
import { logForStaff } from '../duty/log';
import { erase } from '../messages/deleting';
import { post } from '../messages/posting';
import { messageForEach } from '../messages/records';
import type { MessageRow } from '../messages/tables';
import { OWN } from '../people/names';
import { supportOf } from '../support/account';
import { uploaded, uploadFolder } from '../uploads/files';

/** The service's own channel, of which everybody is a member until they leave. It is made for the first broadcast. */
const CHANNEL = { username: OWN.channel, title: 'Vantiro', description: 'Новости от команды Vantiro' };

/** A message to everybody, and its copy in the common chat. */
interface BroadcastRow {
  /**
   * AUTOINCREMENT never gives an id twice, so the address of a deleted broadcast can't come to
   * mean a later one.
   */
  id: number;
  message_id: number;
  /**
   * Missing if no copy was posted. If the copy alone is deleted, the schema empties this field and
   * keeps the row, while deleting the channel's message removes the row.
   */
  copy_id?: number;
}

declare module '../base/database' {
  interface Tables {
    broadcasts: BroadcastRow;
  }
}

const steps = [
  `CREATE TABLE broadcasts (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     message_id INTEGER NOT NULL REFERENCES messages ON DELETE CASCADE,
     copy_id INTEGER REFERENCES messages ON DELETE SET NULL
   );
   CREATE INDEX broadcasts_by_message ON broadcasts (message_id);
   CREATE INDEX broadcasts_by_copy ON broadcasts (copy_id);`,
];

/** So many of the last broadcasts can be edited and deleted. */
const SHOWN = 5;

function start(service: Service): void {
  const { db, events, realtime, routes } = service;
  const named = (name: string) => db.one<ChatRow>`SELECT * FROM chats WHERE username = ${name}`;

  // People are added just once, when the channel is made. Adding them for each broadcast would
  // bring back those who have left.
  const channel = (): ChatRow => {
    const known = named(CHANNEL.username);
    if (known) return known;
    const made = db.add('chats', { ...CHANNEL, type: 'channel', is_public: true, verified: true });
    // `IS NOT TRUE` also holds for NULL, where a plain NOT would leave the person out.
    for (const id of db.values<number>`SELECT id FROM users WHERE is_bot IS NOT TRUE AND gone IS NOT TRUE`) join(service, made.id, id);
    return made;
  };
  events.on('signed up', ({ user }) => {
    const chat = named(CHANNEL.username);
    // Before the first broadcast there is nothing to join. Whoever signs up by then is added when
    // the channel is made.
    if (chat) join(service, chat.id, user.id);
  });

  routes.keyed('POST /api/admin/broadcast', ({ me, body }) => {
    const text = check.text(body.text, 'Текст рассылки', LENGTHS.broadcast);
    const image = body.image ? uploaded(service, body.image) : null;
    if (image && !/^image\//.test(image.file.mime)) refuse(400, 'Рассылка: нужна картинка');
    if (!text && !image) refuse(400, 'Введите текст');
    // Stays null without a picture, and spreading it into `media` would then add nothing.
    const size = image && pictureSize(readFileSync(pathOf(uploadFolder(service), image.file.id)));
    const message = image ? { type: 'image' as const, text, media: { ...size, url: image.url } } : { type: 'text' as const, text };
    // Comes after the checks, so that a refused request doesn't make the channel.
    const chat = channel();
    // The sender is the support's account, not the administrator.
    const sender_id = supportOf(service).id;
    const { id: message_id } = post(service, { ...message, chat_id: chat.id, sender_id });
    // No copy is posted if the flag is missing or false, or if there is no chat with the common
    // name.
    const common = check.flag(body.community ?? false, 'Общий чат') && named(OWN.common);
    const copy = common ? post(service, { ...message, chat_id: common.id, sender_id }) : undefined;
    db.add('broadcasts', { message_id, copy_id: copy?.id });
    // The notice goes to members who are connected now, without the sender. The `recipients` in
    // the answer count the members whether they are online or not.
    const readers = db.values<number>`SELECT user_id FROM members WHERE chat_id = ${chat.id}`.filter(
      (id) => id !== me.id && realtime.online(id),
    );
    realtime.send(readers, 'notify', { kind: 'broadcast', text: text || 'Новое сообщение', chat_id: chat.id });
    logForStaff(db, 'broadcast', { by: me, details: [text.slice(0, 100)] });
    return { recipients: countMembers(service, chat) };
  });

  routes.on('GET /api/admin/broadcasts', (): Broadcast[] => {
    const last = db.all<MessageRow & { broadcast: number }>`
      SELECT messages.*, broadcasts.id AS broadcast FROM broadcasts JOIN messages ON messages.id = message_id
      ORDER BY broadcasts.id DESC LIMIT ${SHOWN}`;
    // The id is that of the broadcast, not of its message, because editing and deleting look it up
    // in `broadcasts`.
    return last.map(({ broadcast: id, text = '', media, created_at }) => ({ id, text, image: filesOf({ media }).url, created_at }));
  });

  // The channel's message comes first, then the copy if it still exists.
  const sent = (id: number): MessageRow[] => {
    const { message_id, copy_id } = db.get('broadcasts', id) ?? refuse(404, 'Этой рассылки больше нет');
    return [db.get('messages', message_id), db.get('messages', copy_id)].filter((message) => !!message);
  };
  routes.on('PATCH /api/admin/broadcasts/:id', ({ me, id, body }) => {
    const text = check.text(body.text, 'Текст рассылки', LENGTHS.broadcast);
    for (const message of sent(id)) {
      // Message and copy have the same type, so an empty text is refused in the first round,
      // before anything is changed. A picture may lose its text.
      if (!text && message.type === 'text') refuse(400, 'Введите текст');
      const changed = db.change('messages', message, { text, edited_at: Date.now() });
      events.tell('worded', changed);
      tellReaders(service, message, 'message_edit', messageForEach(service, changed));
    }
    logForStaff(db, 'broadcast', { by: me, details: ['Исправлена', text.slice(0, 100)] });
  });
  routes.on('DELETE /api/admin/broadcasts/:id', ({ me, id }) => {
    const messages = sent(id);
    // The two messages are in different chats, so each is erased with its own. The rows were read
    // beforehand, and the log still takes the text from them.
    for (const message of messages) erase(service, db.get('chats', message.chat_id) as ChatRow, [message]);
    logForStaff(db, 'broadcast', { by: me, details: ['Отозвана', messages[0]?.text?.slice(0, 100)] });
  });
}

export default { needs: ['auth', 'messages'], steps, start } satisfies Area;
