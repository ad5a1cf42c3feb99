import { MOST_OF } from '#common/limits';
import type { CustomEmoji, EmojiPack } from '#common/types';
import * as answers from '#core/answers-more';
import { api } from '#core/api';
import { after, sleep } from '#core/async';
import { bus } from '#core/bus';
import { cget, cset } from '#core/device/cache';
import { onAdded } from '#kit/added';
import { $$, fill } from '#kit/html';
import { stickerEl } from './sticker';

/** Custom emoji by id; null when the service doesn't have one. */
const known = new Map<number, CustomEmoji | null>();
const waiting = new Set<number>();
const asked = new Set<number>();

let scheduled = false;

function draw(place: HTMLElement): void {
  if (place.dataset.ok) return;
  const id = Number(place.dataset.ce);
  const emoji = known.get(id);
  if (emoji === undefined) return want(id);
  place.dataset.ok = '1';
  if (!emoji) return;
  place.title = place.ariaLabel = emoji.name || emoji.emoji || '';
  place.role = 'img';
  fill(place, stickerEl(emoji, { size: '1.35em', cls: 'ce-stk' }));
}

/** Draws the custom emoji that `richText` has left places for, and loads those that aren't known yet. */
export const hydrate = (root: ParentNode = document): void => $$('.cemoji:not([data-ok])', root).forEach(draw);

function want(id: number): void {
  if (asked.has(id)) return;
  waiting.add(id);
  if (scheduled) return;
  scheduled = true;
  after(30, lookUp);
}

async function lookUp(): Promise<void> {
  scheduled = false;
  const ids = [...waiting].slice(0, MOST_OF.emojiAsked);
  for (const id of ids) {
    waiting.delete(id);
    asked.add(id);
  }
  if (waiting.size) {
    scheduled = true;
    after(50, lookUp);
  }
  try {
    const found = await api.get(`/api/emoji?ids=${ids}`, { as: answers.customEmoji });
    for (const id of ids) known.set(id, null);
    learn(found);
    hydrate();
  } catch {
    // The plain emoji stay. The next call of `hydrate` tries again.
  } finally {
    for (const id of ids) asked.delete(id);
  }
}

const learn = (items: CustomEmoji[]): void => {
  for (const emoji of items) known.set(emoji.id, emoji);
};

const FRESH = 60_000;

/** A list of packs that is loaded at most once a minute. If that fails, the last list stays, which is also on the device. */
function packList(name: 'mine' | 'servers') {
  const copy = `emoji_${name}`;
  let packs: EmojiPack[] | undefined;
  let at = 0;
  const kept = cget(copy).then((value) => {
    packs ??= answers.emojiPacks(value);
  });
  const known = (): EmojiPack[] => packs ?? [];
  const load = async (fresh = false): Promise<EmojiPack[]> => {
    if (!fresh && Date.now() - at < FRESH) return known();
    try {
      packs = await api.get(`/api/emoji/${name}`, { as: answers.emojiPacks });
      at = Date.now();
      learn(packs.flatMap(({ items }) => items));
      void cset(copy, packs);
    } catch {
      await kept;
    }
    return known();
  };
  const forget = (): void => {
    at = 0;
  };
  return { kept, known, load, forget };
}

const mine = packList('mine');
const servers = packList('servers');

/** How long the emoji panel waits for the device, in ms. */
const READ_WITHIN = 150;

/** Resolves when the packs of the last visit are read. */
export const emojiRead: Promise<unknown> = Promise.race([Promise.all([mine.kept, servers.kept]), sleep(READ_WITHIN)]);
/** The packs that are loaded already. */
export const knownEmoji = (): [servers: EmojiPack[], mine: EmojiPack[]] => [servers.known(), mine.known()];
export const myEmoji = mine.load;
/** The packs of the groups and servers to which the user belongs. */
export const serverEmoji = servers.load;

bus.on('stickers:changed', mine.forget);
bus.on('ws:server:emoji', servers.forget);
bus.on('ws:open', () => hydrate());
onAdded('.cemoji', draw);
