import { join } from 'node:path';
import { filesOf } from '#common/messages/content';
import { refuse } from '../base/refusal';
import type { OwnCall } from '../base/routes';
import { secret } from '../base/secret';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { sendFile } from '../base/web';
import { peerOf, tellReaders } from '../chats/members';
import { seenMessage } from '../messages/access';
import { messageForEach } from '../messages/records';
import type { MessageRow } from '../messages/tables';
import { takeOut, uploaded } from '../uploads/files';

/** View-once pictures and videos. Their files can't be fetched until they are opened, and are deleted afterwards. */

interface OnceRow {
  message_id: number;
  /** The path of the file, which can't be fetched. The row keeps the file from being deleted. */
  file: string;
  mime: string;
  /** After opening: the key in the file's temporary address, and until when it works. */
  key?: string;
  until?: number;
}

declare module '../base/database' {
  interface Tables {
    once: OnceRow;
  }
}

declare module '../base/timers' {
  interface Due {
    'once ends': OnceRow['message_id'];
  }
}

const steps: Step[] = [
  `CREATE TABLE once (
     message_id INTEGER PRIMARY KEY,
     file TEXT NOT NULL,
     mime TEXT NOT NULL,
     key TEXT UNIQUE,
     until INTEGER,
     gone BOOL
   );
   INSERT INTO once (message_id, file, mime)
     SELECT messages.id, uploads.id, mime FROM messages JOIN uploads ON json_extract(media, '$.url') = '/uploads/' || uploads.id
     WHERE json_extract(media, '$.once');
   DELETE FROM uploads WHERE id IN (SELECT file FROM once);`,
  // The files become uploads again, so that they are cleaned up like all others. No message names them.
  `INSERT OR IGNORE INTO uploads (id, name, size, mime, user_id, left_at, hidden)
     SELECT file, file, 0, once.mime, coalesce(sender_id, 0), 0, 1 FROM once LEFT JOIN messages ON messages.id = message_id;
   DELETE FROM once WHERE gone;
   UPDATE once SET file = '/uploads/' || file;
   UPDATE messages SET media = json_remove(media, '$.url') WHERE id IN (SELECT message_id FROM once);`,
];

/** Types that browsers show but never run. */
const SHOWN = /^(?:image\/(?!svg)|video\/)/;

function hide(service: Service, message: MessageRow): void {
  const { url, file } = takeOut(service, filesOf(message).url);
  service.db.add('once', { message_id: message.id, file: url, mime: file.mime });
  service.db.change('messages', message, { media: { ...message.media, url: undefined } });
}

/** Seconds to look at a picture. A video has time for its length and some pauses. */
const PICTURE = 60;
const windowOf = (message: MessageRow): number => {
  const { duration = 0 } = message.type === 'video' ? filesOf(message) : {};
  return Math.min(3600, PICTURE + Math.ceil(duration * 1.5));
};

function start(service: Service): void {
  const { db, events, routes, timers } = service;

  const forget = (id: number) => void db.delete('once', id);
  db.run`DELETE FROM once WHERE message_id NOT IN (SELECT id FROM messages)`;

  events.on('sending', ({ chat, member, draft }) => {
    const { once, url } = filesOf(draft);
    if (!once) return;
    const peer = db.get('users', peerOf(chat, member.user_id));
    if (!peer || peer.is_bot) refuse(400, 'На один просмотр можно отправить только другому человеку');
    if (draft.type !== 'image' && draft.type !== 'video') refuse(400, 'На один просмотр отправляют фото и видео');
    const { file } = uploaded(service, url);
    if (file.user_id !== member.user_id) refuse(403, 'Это чужой файл');
    if (!SHOWN.test(file.mime) || file.virus) refuse(400, 'Это не фото и не видео');
  });

  events.on('posted', ({ message }) => {
    if (filesOf(message).once) hide(service, message);
  });

  const open = ({ me, id }: OwnCall & { id: number }) => {
    const { message } = seenMessage(service, id, me);
    const { once, viewed_by = [] } = filesOf(message);
    if (!once) refuse(400, 'Это сообщение открывается как обычно');
    if (message.sender_id === me.id) refuse(403, 'Открыть может только получатель');
    const row = db.get('once', id);
    if (!row || row.key) refuse(410, 'Уже просмотрено');

    const until = Date.now() + windowOf(message) * 1000;
    db.change('once', row, { key: secret(18), until });
    timers.set('once ends', until, id);
    const seen = db.change('messages', message, { media: { ...message.media, viewed: true, viewed_by: [...viewed_by, me.id] } });
    tellReaders(service, message, 'message_edit', messageForEach(service, seen));
  };
  /** Keyed, since a client that got no answer hasn't shown the picture yet. */
  routes.keyed('POST /api/messages/:id/open-once', open, (_, { me, id }) => {
    const { message } = seenMessage(service, id, me);
    const { key, until: expires = 0 } = db.get('once', id) ?? {};
    if (!key || expires < Date.now()) refuse(410, 'Уже просмотрено');
    return { url: `/once/${key}`, kind: message.type === 'video' ? 'video' : 'photo', expires, ttl: windowOf(message) };
  });

  // The key is enough: `<img>` and `<video>` can't send a token.
  const opened = (key: string) => db.one<OnceRow>`SELECT * FROM once WHERE key = ${key} AND until > ${Date.now()}`;
  routes.openAsync(
    'GET /once/:key',
    async (call) => {
      const row = opened(call.key) ?? refuse(404, 'Файла нет');
      await sendFile(call, join(service.folder, row.file), { 'Content-Type': row.mime, 'Cache-Control': 'no-store' });
    },
    ({ key, response }) => {
      const row = opened(key);
      // A picture is sent at once, and then deleted. Browsers load a video in parts, so it stays until its time is over.
      if (row?.mime.startsWith('image/') && response.writableFinished) forget(row.message_id);
    },
  );

  events.on('moved', () => {
    db.run`UPDATE once SET message_id = (SELECT new FROM moved WHERE old = message_id) WHERE message_id IN (SELECT old FROM moved)`;
    db.run`
      UPDATE timers SET data = (SELECT new FROM moved WHERE old = data)
      WHERE name = 'once ends' AND data IN (SELECT old FROM moved)`;
  });

  timers.on('once ends', forget);
  events.on('deleted', ({ message, reader }) => {
    if (reader !== message.sender_id) forget(message.id);
  });
  events.on('left', ({ chat, member }) => {
    if (chat.type !== 'private') return;
    db.run`
      DELETE FROM once WHERE message_id IN (
        SELECT id FROM messages WHERE chat_id = ${chat.id} AND sender_id <> ${member.user_id} AND id <= ${member.cleared})`;
  });
}

export default {
  needs: ['messages'],
  steps,
  start,
  notes: {
    once: (seed, name) => ['image', { url: seed.upload(`messages/seed/${name}.jpg`, 'image/jpeg', `once-${name}.jpg`), once: true }],
  },
  seed({ service }) {
    for (const message of service.db.all<MessageRow>`SELECT * FROM messages WHERE json_extract(media, '$.once')`) hide(service, message);
  },
} satisfies Area;
