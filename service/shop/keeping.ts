/*
 * Handles the admin side of official sticker packs: listing them with their number of users,
 * importing an archive, editing and removing. An import has two halves: the async one checks the
 * terms and reads the files into memory, and the second checks the terms again and stores the
 * uploads and rows through `onlyOnce`. Editing and deleting first look the pack up with `found`,
 * so packs that aren't official can't be touched here. After an edit or a real deletion, the
 * people in `usersOf` are sent `stickers_changed`.
 */
import { basename, dirname, extname, join } from 'node:path';
import { LENGTHS } from '#common/limits';
import type { OfficialPack } from '#common/records/admin';
import * as check from '../base/check';
import { onlyOnce } from '../base/keyed';
import { merged } from '../base/merged';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import { Archive, type ArchiveEntry } from '../importer/archive';
import { stickerFor } from '../stickers/packs';
import { type PackRow, stickersOf } from '../stickers/tables';
import { mimeOf, storeUpload, uploaded, uploadFolder } from '../uploads/files';

declare module '../stickers/tables' {
  interface PackRow {
    /** Taken from the shop. Its owners keep it. */
    hidden?: boolean;
    /** The position in the shop. The lowest comes first, then the newest. */
    sort?: number;
  }
}

/**
 * Neither column has a default, so packs that were there before hold NULL in both. Queries
 * therefore use `ifnull(sort, 0)` and `hidden IS NOT TRUE`.
 */
export const steps = ['ALTER TABLE packs ADD COLUMN hidden BOOL; ALTER TABLE packs ADD COLUMN sort INTEGER;'];

const MOST_STICKERS = 200;
const LARGEST = 4 * 1024 * 1024;
/**
 * In lower case and with the dot, because they are compared with a lower-cased `extname`.
 */
const KINDS = ['.tgs', '.webm', '.webp', '.png'];

/** The pictures of an archive by folder, without files that operating systems add. */
function foldersOf(archive: Archive): Map<string, ArchiveEntry[]> {
  const folders = new Map<string, ArchiveEntry[]>();
  for (const entry of archive.entries.values()) {
    // Only the innermost folder names the pack: `a/Cats/1.webp` and `b/Cats/2.webp` both go to
    // `Cats`. A file outside any folder gives `.` and is skipped below.
    const title = basename(dirname(entry.path));
    const isSticker = KINDS.includes(extname(entry.path).toLowerCase()) && !/(?:^|\/)(?:__MACOSX|\.)/.test(entry.path);
    if (!isSticker || title === '.') continue;
    // Checked after the filter, so a large file of another kind doesn't matter, but one large
    // sticker refuses the whole archive before any content is read.
    if (entry.size > LARGEST) refuse(413, `${entry.path}: стикер больше 4 МБ`);
    folders.set(title, [...(folders.get(title) ?? []), entry]);
  }
  for (const [title, entries] of folders) if (entries.length > MOST_STICKERS) refuse(400, `${title}: больше ${MOST_STICKERS} стикеров`);
  return folders.size ? folders : refuse(400, 'В архиве нет папок со стикерами .tgs, .webm, .webp или .png');
}

/** Requests of administrators to edit the service's own sticker packs. */
export function keeping(service: Service): void {
  const { db, realtime, routes } = service;
  const found = (id: number): PackRow => {
    const pack = db.get('packs', id);
    return pack?.official ? pack : refuse(404, 'Такого набора больше нет');
  };
  /** Everybody with the pack, and buyers who have removed it for now. */
  const usersOf = (id: number) =>
    db.values<number>`SELECT user_id FROM packs_added WHERE pack_id = ${id} UNION SELECT user_id FROM packs_taken WHERE pack_id = ${id}`;
  const isSold = (id: number) => !!db.number`SELECT 1 FROM packs_taken WHERE pack_id = ${id} LIMIT 1`;
  // Rounds to hundredths before the range check: 19.994 becomes 19.99. Anything but a number turns
  // into NaN, which fails both comparisons and is refused. Zero is allowed.
  const price = (value: unknown): number => {
    const rubles = typeof value === 'number' ? Math.round(value * 100) / 100 : Number.NaN;
    return rubles >= 0 && rubles <= 100_000 ? rubles : refuse(400, 'Цена: от 0 до 100 000 ₽');
  };

  routes.on('GET /api/admin/stickers', (): OfficialPack[] => {
    const packs = db.all<PackRow>`SELECT * FROM packs WHERE official AND type = 'stickers' ORDER BY ifnull(sort, 0), id DESC`;
    return packs.map(({ id, title, price, premium, hidden, sort }) => {
      const stickers = stickersOf(service, id);
      // A pack without stickers has no cover.
      const cover = stickers[0] && stickerFor(stickers[0]);
      return {
        id,
        title,
        cover,
        count: stickers.length,
        price,
        premium: !!premium,
        users: usersOf(id).length,
        sold: isSold(id),
        active: !hidden,
        sort,
      };
    });
  });

  const termsIn = (body: Body) => ({ price: price(body.price), premium: check.flag(body.premium, 'Бесплатно для Premium') });
  type NewPacks = [title: string, files: [name: string, content: Buffer][]][];

  routes.async(
    'POST /api/admin/stickers/import',
    async ({ body }) => {
      // Called only for its refusals: a bad price or flag ends the request before the archive is
      // opened.
      termsIn(body);
      const { file } = uploaded(service, body.url);
      const archive = await Archive.open(join(uploadFolder(service), file.id));
      const packs: NewPacks = [];
      for (const [title, entries] of foldersOf(archive)) {
        const files: [string, Buffer][] = [];
        // Numeric order puts `2.webp` before `10.webp`. The rows are added in this order later.
        for (const entry of entries.toSorted((a, b) => a.path.localeCompare(b.path, 'ru', { numeric: true })))
          files.push([basename(entry.path), await archive.whole(entry)]);
        packs.push([title.slice(0, 64), files]);
      }
      return packs;
    },
    (call, packs) => {
      const terms = termsIn(call.body);
      const add = onlyOnce(
        db,
        () =>
          packs.map(([title, files]) => {
            const pack = db.add('packs', { type: 'stickers', title, official: true, ...terms, sales: 0, earned: 0 });
            for (const [name, content] of files) {
              const ending = extname(name).toLowerCase();
              // A .tgs file is gzip-compressed, so its type is set here; for the other kinds it
              // comes from the file name.
              const url = storeUpload(service, content, ending === '.tgs' ? 'application/gzip' : (mimeOf(name) as string), name);
              // The file's name may have the emoji of the sticker.
              const emoji = /\p{Extended_Pictographic}/u.exec(name)?.[0];
              db.add('stickers', { pack_id: pack.id, url, kind: ending.slice(1), emoji });
            }
            return { id: pack.id, title };
          }),
        (made) => ({ made }),
      );
      return add(call);
    },
  );

  routes.on('POST /api/admin/stickers/:id', ({ id, body }) => {
    const pack = found(id);
    const { title, sort = 0, premium, hidden } = pack;
    // The request speaks of `active`, the opposite of the stored `hidden`, so the flag is turned
    // round here and back again below.
    const wanted = merged(body, { title, price: pack.price, sort, premium: !!premium, active: !hidden });
    // The new values are all checked before `change` is called, so one refusal leaves the whole
    // row as it was.
    db.change('packs', pack, {
      title: check.text(wanted.title, 'Название', LENGTHS.pack, 1),
      price: price(wanted.price),
      sort: Number.isSafeInteger(wanted.sort) ? (wanted.sort as number) : refuse(400, 'Порядок: нужно целое число'),
      premium: check.flag(wanted.premium, 'Бесплатно для Premium'),
      hidden: !check.flag(wanted.active, 'Показывать в магазине'),
    });
    realtime.send(usersOf(id), 'stickers_changed', {});
  });

  routes.on('DELETE /api/admin/stickers/:id', ({ id }) => {
    const pack = found(id);
    // A pack that somebody has bought is only taken from the shop.
    if (isSold(id)) return void db.change('packs', pack, { hidden: true });
    // Read before the deletion, because the rows that name these users may go together with the
    // pack.
    const users = usersOf(id);
    db.delete('packs', id);
    realtime.send(users, 'stickers_changed', {});
  });
}
