import { extname } from 'node:path';
import { MOST_FACE_PIXELS } from '#common/pictures';
import type { StickerMedia } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import type { Kind } from '../messages/kinds';
import { fileOf } from '../messages/media';
import { uploaded } from '../uploads/files';
import { ANIMATION } from '../uploads/telling';
import type { StickerRow } from './tables';

/** The kind of an uploaded sticker: "tgs", "webm", or the type of its picture. */
export function stickerKind(service: Service, url: unknown): string {
  const { file } = uploaded(service, url);
  const [family, type] = file.mime.split('/');
  // Older uploads of animations have another type. They have no `user_id`.
  const isAnimation = extname(file.id) === '.tgs' && (file.mime === ANIMATION || !file.user_id);
  const kind = isAnimation ? 'tgs' : family === 'image' || file.mime === 'video/webm' ? type : '';
  return kind && !file.virus && (file.pixels ?? 0) <= MOST_FACE_PIXELS
    ? kind
    : refuse(400, 'Стикером может стать картинка или короткая анимация');
}

/** A sticker with this file from any pack, preferably from the given one. */
export const knownSticker = ({ db }: Service, url: string, pack = 0): StickerRow | undefined =>
  db.one<StickerRow>`SELECT * FROM stickers WHERE url = ${url} ORDER BY pack_id <> ${pack} LIMIT 1`;

export const sticker: Kind<StickerMedia> = {
  check(service, sent) {
    if (sent.builtin) {
      const builtin = check.oneOf(sent.builtin, ['emoji', 'noto'], 'Стикер');
      return { builtin, emoji: check.text(sent.emoji, 'Стикер', 40, 1) };
    }
    const file = fileOf(service, sent);
    const known = knownSticker(service, file.url as string, Number(sent.pack_id) || 0);
    if (!known) return { ...file, kind: stickerKind(service, file.url) };
    const { kind, preview, emoji, pack_id } = known;
    return { ...file, kind, preview, emoji, pack_id };
  },
};
