/*
 * Answers requests for custom emoji with rows of the `stickers` table, cut down to the fields of
 * `CustomEmoji`. Packs come from the person's own list or from the chats they are a member of.
 */
import { MOST_OF } from '#common/limits';
import type { CustomEmoji, EmojiPack } from '#common/types';
import type { Service } from '../base/service';
import type { UserRow } from '../people/tables';
import { type PackRow, packsOf, type StickerRow, stickersOf } from './tables';

const emojiFor = ({ id, name, emoji, url, kind, preview }: StickerRow): CustomEmoji => ({ id, name, emoji, url, kind, preview });

/** Requests for custom emoji: single ones by id, and packs to choose from. */
export function customEmoji(service: Service): void {
  const { db, routes } = service;
  const packFor = ({ id, title, chat_id }: PackRow, me: UserRow): EmojiPack => ({
    title,
    items: stickersOf(service, id, me.id).map(emojiFor),
    server_id: chat_id,
  });

  routes.on('GET /api/emoji', ({ query }) => {
    // The limit applies before bad entries are dropped, so they count towards it: `5,x` gives only
    // 5.
    const ids = (query.get('ids') ?? '').split(',').slice(0, MOST_OF.emojiAsked).map(Number).filter(Number.isSafeInteger);
    // The rows needn't come in the order of `ids`, and unknown ids are just absent. Membership
    // isn't asked for here.
    return db.all<StickerRow>`
        SELECT stickers.* FROM stickers JOIN packs ON packs.id = pack_id
        WHERE type = 'emoji' AND stickers.id IN (SELECT value FROM json_each(${ids}))`.map(emojiFor);
  });
  routes.on('GET /api/emoji/mine', ({ me }) => packsOf(service, me.id, 'emoji').map((pack) => packFor(pack, me)));
  routes.on('GET /api/emoji/servers', ({ me }) =>
    db.all<PackRow>`SELECT packs.* FROM packs JOIN members USING (chat_id) WHERE type = 'emoji' AND user_id = ${me.id} ORDER BY packs.id`.map(
      (pack) => packFor(pack, me),
    ),
  );
}
