/*
 * Fills a new database with packs, their drawings and the people who have them. `packsOf` turns
 * the table `PACKS` into rows and stored files once per seed, and both the notes of dialogues and
 * `seedPacks` look stickers up in its result. `seedPacks` needs the chats and messages to exist
 * already, because it finds chats by title and rewrites texts that are stored.
 */
import { ceToken } from '#common/messages/emojitoken';
import type { MediaOf, MessageType } from '#common/types';
import type { Seed } from '../base/seed';
import type { ChatRow } from '../chats/tables';
import type { MessageRow } from '../messages/tables';
import { camp } from './art/camp';
import { cat } from './art/cat';
import { animationOf, type Drawing, stillOf } from './art/drawing';
import { ember } from './art/ember';
import { cloud, drop, dumpling, ghost, mug, mushroom } from './art/folk';
import { road } from './art/road';
import { stones } from './art/stones';
import type { PackRow, StickerRow } from './tables';

interface Given {
  type: PackRow['type'];
  title: string;
  drawings: Record<string, [emoji: string, drawing: Drawing]>;
  /** Not animated. */
  still?: boolean;
  /** The author. Missing for packs of the shop. */
  owner?: string;
  /** The chat whose members all have it. */
  chat?: string;
  /**
   * Names of the people who have added it, separated by single spaces.
   */
  added?: string;
  price?: number;
  /** Free for subscribers. */
  premium?: boolean;
}

/**
 * The keys are the names used by `.pack` notes, and `seedPacks` relies on `sparks` and `camp`.
 * Titles must differ from each other, since `seedPacks` finds the row of a chat's pack by its
 * title.
 */
const PACKS: Record<string, Given> = {
  ember: { type: 'stickers', title: 'Уголёк', drawings: ember, added: 'anya ilya marina timur sonya gleb' },
  cat: { type: 'stickers', title: 'Кот Борщ', drawings: cat, owner: 'oksana', added: 'anya marina lena' },
  stones: { type: 'stickers', title: 'Камни с дырочками', drawings: stones, still: true, owner: 'anya', price: 20 },
  ghost: { type: 'stickers', title: 'Ночная смена', drawings: ghost, premium: true },
  cloud: { type: 'stickers', title: 'Переменная облачность', drawings: cloud, price: 149 },
  dumpling: { type: 'stickers', title: 'Пельмени с характером', drawings: dumpling, owner: 'sonya', price: 99 },
  mug: { type: 'stickers', title: 'Кружка нашлась', drawings: mug, owner: 'timur', price: 79 },
  mushroom: { type: 'stickers', title: 'Грибная пора', drawings: mushroom, owner: 'gleb', price: 49 },
  camp: { type: 'emoji', title: 'Поход на Ладогу', drawings: camp, chat: 'Поход на Ладогу' },
  sparks: { type: 'emoji', title: 'Угольки', drawings: ember, added: 'anya ilya' },
  drops: { type: 'emoji', title: 'Капельки', drawings: drop, owner: 'kostya', price: 59 },
  road: { type: 'emoji', title: 'Всегда в дороге', drawings: road, owner: 'marina' },
};

type Drawn = Map<string, StickerRow>;
/**
 * Keyed by seed, so that later calls get the same rows instead of adding the packs again.
 */
const made = new WeakMap<Seed, Map<string, Drawn>>();

/** The packs and their stickers by name. The first call draws them. */
function packsOf(seed: Seed): Map<string, Drawn> {
  const found = made.get(seed);
  if (found) return found;
  const { db } = seed.service;
  const packs = new Map<string, Drawn>();
  made.set(seed, packs);
  // Keyed by the drawing object: `ember` and `sparks` share their drawings, so the second pack
  // reuses the files of the first.
  const files = new Map<Drawing, Pick<StickerRow, 'url' | 'kind' | 'preview'>>();
  // A still sticker is its own SVG and has no separate preview. Others get two files: the
  // animation and a still picture as its preview.
  const fileOf = (name: string, drawing: Drawing, still?: boolean) => {
    const preview = seed.store(stillOf(drawing), 'image/svg+xml', `${name}.svg`);
    if (still) return { url: preview, kind: 'svg' };
    return { url: seed.store(animationOf(drawing), 'application/gzip', `${name}.tgs`), kind: 'tgs', preview };
  };
  for (const [key, { type, title, drawings, still, owner, added, price = 0, premium }] of Object.entries(PACKS)) {
    // A pack of stickers without an owner is official, as `ghost` is. `sparks` has no owner
    // either, but it is a pack of emoji and so isn't.
    const pack = db.add('packs', {
      type,
      title,
      official: type === 'stickers' && !owner,
      owner_id: owner ? seed.user(owner).id : undefined,
      price,
      premium,
      sales: 0,
      earned: 0,
    });
    const drawn: Drawn = new Map();
    for (const [name, [emoji, drawing]] of Object.entries(drawings)) {
      if (!files.has(drawing)) files.set(drawing, fileOf(name, drawing, still));
      drawn.set(name, db.add('stickers', { pack_id: pack.id, emoji, ...files.get(drawing)! }));
    }
    for (const name of added?.split(' ') ?? []) db.add('packs_added', { user_id: seed.user(name).id, pack_id: pack.id, added_at: pack.id });
    packs.set(key, drawn);
  }
  return packs;
}

/** The note `.pack cat soup` of a dialogue sends the sticker `soup`. */
export const notes = {
  pack(seed: Seed, value: string): [MessageType, MediaOf[MessageType]] {
    // `cat soup` looks up the pack `cat` by its key and then `soup` among its drawings. A wrong
    // name throws, so a typo in a dialogue doesn't go unnoticed.
    const [pack, name] = value.split(' ');
    const sticker = packsOf(seed).get(pack)?.get(name);
    if (!sticker) throw new Error(`There is no sticker ${value}`);
    return ['sticker', sticker];
  },
};

/** Gives the packs of a chat to its members, and replaces names as `:tent:` in texts by the emoji. */
export function seedPacks(seed: Seed): void {
  const { db, events } = seed.service;
  const packs = packsOf(seed);
  for (const { title, chat } of Object.values(PACKS)) {
    if (!chat) continue;
    // The chat must exist by now: without a row this line throws.
    const { id } = db.one<ChatRow>`SELECT id FROM chats WHERE title = ${chat}`!;
    db.run`UPDATE packs SET chat_id = ${id} WHERE title = ${title}`;
  }
  // If both packs have a name, the one from `camp` wins, as it comes later.
  const named = new Map([...packs.get('sparks')!, ...packs.get('camp')!]);
  // GLOB only narrows the search: `at :x 5:` passes it, though the expression below finds no name
  // there. Names that neither pack has stay in the text as they were.
  for (const message of db.all<MessageRow>`SELECT * FROM messages WHERE text GLOB '*:[a-z]*:*'`) {
    const text = message.text!.replace(/:([a-z]+):/g, (word, name) => {
      const found = named.get(name);
      return found ? ceToken(found.id, found.emoji) : word;
    });
    events.tell('worded', db.change('messages', message, { text }));
  }
}
