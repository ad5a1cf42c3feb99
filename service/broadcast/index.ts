import { readFileSync } from 'node:fs';
import { join as pathOf } from 'node:path';
import { LENGTHS } from '../../www/app/core/limits';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import { countMembers } from '../chatlist/records';
import { join } from '../chats/members';
import type { ChatRow } from '../chats/tables';
import { logForStaff } from '../duty/log';
import { onDuty } from '../duty/roles';
import { post } from '../messages/posting';
import { OWN } from '../people/names';
import { uploaded, uploadFolder } from '../uploads/files';
import { pictureSize } from '../uploads/measure';

/** The service's own channel, which everybody reads unless they leave it. It begins with the first thing that it has to say. */
const CHANNEL = { username: OWN.channel, title: 'Vantiro', description: 'Новости от команды Vantiro' };

function start(service: Service): void {
  const { db, events, realtime, routes } = service;
  const named = (name: string) => db.one<ChatRow>`SELECT * FROM chats WHERE username = ${name}`;

  const channel = (): ChatRow => {
    const known = named(CHANNEL.username);
    if (known) return known;
    const made = db.add('chats', { ...CHANNEL, type: 'channel', is_public: true, verified: true });
    for (const id of db.values<number>`SELECT id FROM users WHERE is_bot IS NOT TRUE AND gone IS NOT TRUE`) join(service, made.id, id);
    return made;
  };
  events.on('signed up', ({ user }) => {
    const chat = named(CHANNEL.username);
    if (chat) join(service, chat.id, user.id);
  });

  routes.keyed('POST /api/admin/broadcast', ({ me, body }) => {
    onDuty(me, 'service');
    const text = check.text(body.text, 'Текст рассылки', LENGTHS.broadcast);
    const image = body.image ? uploaded(service, body.image) : null;
    if (image && !/^image\//.test(image.file.mime)) refuse(400, 'Рассылка: нужна картинка');
    if (!text && !image) refuse(400, 'Введите текст');
    const size = image && pictureSize(readFileSync(pathOf(uploadFolder(service), image.file.id)));
    const message = image ? { type: 'image' as const, text, media: { ...size, url: image.url } } : { type: 'text' as const, text };
    const chat = channel();
    post(service, { ...message, chat_id: chat.id, sender_id: me.id });
    const common = check.flag(body.community ?? false, 'Общий чат') && named(OWN.common);
    if (common) post(service, { ...message, chat_id: common.id, sender_id: me.id });
    const readers = db.values<number>`SELECT user_id FROM members WHERE chat_id = ${chat.id}`.filter(
      (id) => id !== me.id && realtime.online(id),
    );
    realtime.send(readers, 'notify', { kind: 'broadcast', text: text || 'Новое сообщение', chat_id: chat.id });
    logForStaff(db, 'broadcast', { by: me, details: [text.slice(0, 100)] });
    return { recipients: countMembers(service, chat) };
  });
}

export default { needs: ['auth', 'messages'], start } satisfies Area;
