/*
 * Lists, adds and removes a server's own emoji through three routes. The emoji are ordinary
 * `stickers` rows in one pack, which the first upload creates and `packOf` finds again by chat id.
 * The two changing routes ask for `manage_emoji` before anything else, then write to the server's
 * log and send `server:emoji` to the chat.
 */
import { readFileSync } from 'node:fs';
import { join as pathOf } from 'node:path';
import { isDrawable, MOST_FACE_PIXELS } from '#common/pictures';
import type { ServerEmojiSet } from '#common/records/server';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { logOnServer } from '../chats/audit';
import { tellChat } from '../chats/members';
import { may } from '../chats/rights';
import { stickerKind } from '../stickers/kind';
import { type PackRow, stickersOf } from '../stickers/tables';
import { uploaded, uploadFolder } from '../uploads/files';
import { serverFor, serverOf } from './records';

/**
 * Inclusive: an upload is refused once the pack already holds 50, so the 50th passes and the 51st
 * doesn't.
 */
const MOST = 50;
const LARGEST = 512 * 1024;

/** Whether a file's content fits its kind: otherwise the emoji wouldn't show. */
const holds = (kind: string, bytes: Buffer): boolean =>
  kind === 'tgs' || kind === 'webm'
    ? bytes.toString('hex').startsWith(kind === 'tgs' ? '1f8b' : '1a45dfa3')
    : isDrawable(bytes, MOST_FACE_PIXELS);

/** A server's own emoji. They are a pack with a `chat_id`. */
export function emoji(service: Service): void {
  const { db, routes } = service;
  // Undefined until the first upload. If a chat has several emoji packs, the lowest id wins, so
  // all routes agree on one.
  const packOf = (id: number): PackRow | undefined =>
    db.one`SELECT * FROM packs WHERE chat_id = ${id} AND type = 'emoji' ORDER BY id LIMIT 1`;

  routes.on('GET /api/servers/:id/emoji', ({ me, id }): ServerEmojiSet => {
    const { chat, member } = serverOf(service, id, me);
    const pack = packOf(id);
    const items = pack
      ? stickersOf(service, pack.id).map(({ id, name = '', url, kind, preview }) => ({ id, name, url, kind, preview }))
      : [];
    return { items, max: MOST, can_manage: may(service, chat, member, 'manage_emoji') };
  });

  routes.keyed('POST /api/servers/:id/emoji', ({ me, id, body }) => {
    const { chat } = serverFor(service, id, me, 'manage_emoji');
    const name = check.text(body.name, 'Название', 32);
    const { url, file } = uploaded(service, body.url);
    const kind = stickerKind(service, url);
    if (file.size > LARGEST) refuse(413, 'Эмодзи: файл больше 512 КБ');
    // The size check must come first: it limits what is read into memory here to 512 KB.
    if (!holds(kind, readFileSync(pathOf(uploadFolder(service), file.id)))) refuse(400, 'Этот файл не похож на картинку');
    // The pack is made only after the file has passed its checks, so a refused first file leaves
    // no empty pack behind.
    const pack = packOf(id) ?? db.add('packs', { type: 'emoji', title: chat.title, chat_id: id, price: 0, sales: 0, earned: 0 });
    if (stickersOf(service, pack.id).length >= MOST) refuse(400, `На сервере может быть до ${MOST} эмодзи`);
    db.add('stickers', { pack_id: pack.id, url, kind, emoji: '🙂', name });
    logOnServer(service, id, 'emoji_create', me, { target: name });
    tellChat(service, id, 'server:emoji', { chat_id: id });
  });

  routes.on('DELETE /api/servers/:id/emoji/:emoji_id', ({ me, id, emoji_id }) => {
    serverFor(service, id, me, 'manage_emoji');
    const found = db.get('stickers', emoji_id);
    // The emoji id comes from the request. Without the comparison of packs, a manager of one
    // server could delete stickers from any other pack.
    if (!found || found.pack_id !== packOf(id)?.id) refuse(404, 'Этот эмодзи уже удалили');
    db.delete('stickers', emoji_id);
    logOnServer(service, id, 'emoji_delete', me, { target: found.name });
    tellChat(service, id, 'server:emoji', { chat_id: id });
  });
}
