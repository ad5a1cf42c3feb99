import { rmSync } from 'node:fs';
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
import { uploaded, uploadFolder } from '../uploads/files';

/** Pictures and videos that open once. Their files have no address until then, and are taken off the disk afterwards. */

interface OnceRow {
  message_id: number;
  /** The name under which the file lies among the uploaded ones, of which it is none any more. */
  file: string;
  mime: string;
  /** Where it can be fetched, and until when, once it was opened. */
  key?: string;
  until?: number;
  /** Nobody will see it again: it leaves the disk as soon as that is certain. */
  gone?: boolean;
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
];

/** What a browser shows and never runs. */
const SHOWN = /^(?:image\/(?!svg)|video\/)/;

/** Takes the file of a message out of the uploads: its address there leads nowhere any more. */
function hide(service: Service, message: MessageRow): void {
  const { file } = uploaded(service, filesOf(message).url);
  service.db.add('once', { message_id: message.id, file: file.id, mime: file.mime });
  service.db.delete('uploads', file.id);
}

/** Seconds to look at a picture; a video has time to be seen to its end, with a pause. */
const PICTURE = 60;
const windowOf = (message: MessageRow): number => {
  const { duration = 0 } = message.type === 'video' ? filesOf(message) : {};
  return Math.min(3600, PICTURE + Math.ceil(duration * 1.5));
};

function start(service: Service): void {
  const { db, events, routes, timers } = service;

  const erase = ({ file, message_id }: OnceRow) => {
    rmSync(join(uploadFolder(service), file), { force: true });
    db.delete('once', message_id);
  };
  /** What is undone takes no file with it; what a power cut leaves behind goes at the next start. */
  const forget = (row: OnceRow | undefined) => {
    if (!row || row.gone) return;
    db.change('once', row, { gone: true });
    db.afterwards(() => erase(row));
  };
  for (const row of db.all<OnceRow>`SELECT * FROM once WHERE gone OR message_id NOT IN (SELECT id FROM messages)`) erase(row);

  events.on('sending', ({ chat, member, draft }) => {
    const { once, url } = filesOf(draft);
    if (!once) return;
    const peer = db.get('users', peerOf(chat, member.user_id));
    if (!peer || peer.is_bot) refuse(400, 'На один просмотр можно отправить только другому человеку');
    if (draft.type !== 'image' && draft.type !== 'video') refuse(400, 'На один просмотр отправляют фото и видео');
    const { file } = uploaded(service, url);
    // The file will be deleted for good, so it must be the sender's own.
    if (file.user_id !== member.user_id) refuse(403, 'Это чужой файл');
    if (!SHOWN.test(file.mime)) refuse(400, 'Это не фото и не видео');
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
    if (!row || row.key || row.gone) refuse(410, 'Уже просмотрено');

    const until = Date.now() + windowOf(message) * 1000;
    db.change('once', row, { key: secret(18), until });
    timers.set('once ends', until, id);
    const seen = db.change('messages', message, { media: { ...message.media, viewed: true, viewed_by: [...viewed_by, me.id] } });
    tellReaders(service, message, 'message_edit', messageForEach(service, seen));
  };
  /** Whoever didn't hear the answer has seen nothing yet. */
  routes.keyed('POST /api/messages/:id/open-once', open, (_, { me, id }) => {
    const { message } = seenMessage(service, id, me);
    const { key, until: expires = 0, gone } = db.get('once', id) ?? {};
    if (!key || gone || expires < Date.now()) refuse(410, 'Уже просмотрено');
    return { url: `/once/${key}`, kind: message.type === 'video' ? 'video' : 'photo', expires, ttl: windowOf(message) };
  });

  // The key is the permission: a video element can't send a token.
  routes.openAsync('GET /once/:key', async (call) => {
    const row = db.one<OnceRow>`SELECT * FROM once WHERE key = ${call.key} AND until > ${Date.now()} AND gone IS NOT TRUE`;
    if (!row) refuse(404, 'Файла нет');
    await sendFile(call, join(uploadFolder(service), row.file), { 'Content-Type': row.mime, 'Cache-Control': 'no-store' });
    // A picture arrives whole. A video is asked for in parts until its time is over.
    if (row.mime.startsWith('image/') && call.response.writableFinished) forget(row);
  });

  events.on('moved', () => {
    db.run`UPDATE once SET message_id = (SELECT new FROM moved WHERE old = message_id) WHERE message_id IN (SELECT old FROM moved)`;
    db.run`
      UPDATE timers SET data = (SELECT new FROM moved WHERE old = data)
      WHERE name = 'once ends' AND data IN (SELECT old FROM moved)`;
  });

  timers.on('once ends', (id) => forget(db.get('once', id)));
  events.on('deleted', ({ message, reader }) => {
    if (reader !== message.sender_id) forget(db.get('once', message.id));
  });
  events.on('left', ({ chat, member }) => {
    if (chat.type !== 'private') return;
    const unseen = db.all<OnceRow>`
      SELECT once.* FROM once JOIN messages ON messages.id = message_id
      WHERE chat_id = ${chat.id} AND sender_id <> ${member.user_id} AND message_id <= ${member.cleared}`;
    unseen.forEach(forget);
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
