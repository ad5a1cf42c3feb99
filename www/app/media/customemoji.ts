import * as answers from '#core/answers';
import { api } from '#core/api';
import { after } from '#core/async';
import { bus } from '#core/bus';
import type { CustomEmoji, EmojiPack } from '#core/types';
import { onAdded } from '#kit/added';
import { $$, fill } from '#kit/html';
import { stickerEl } from './sticker';

/** Puts the pictures of custom emoji into texts, wherever `richText` has left a place for one. */

/** What is known of each: null when the service has none with that number. */
const known = new Map<number, CustomEmoji | null>();
const waiting = new Set<number>();
const asked = new Set<number>();

const MOST = 200;
let scheduled = false;

function draw(place: HTMLElement): void {
  if (place.dataset.ok) return;
  const id = Number(place.dataset.ce);
  const emoji = known.get(id);
  if (emoji === undefined) return want(id);
  place.dataset.ok = '1';
  if (!emoji) return;
  place.title = place.ariaLabel = emoji.emoji ?? '';
  place.role = 'img';
  fill(place, stickerEl(emoji, { size: '1.35em', cls: 'ce-stk' }));
}

/** Fills every place below an element whose emoji is known, and has the others looked up. */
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
  const ids = [...waiting].slice(0, MOST);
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
    // Their ordinary emoji stay, until another one comes or the connection is back.
  } finally {
    for (const id of ids) asked.delete(id);
  }
}

const learn = (items: CustomEmoji[]): void => {
  for (const emoji of items) known.set(emoji.id, emoji);
};

const FRESH = 60_000;

/** A list of packs that is asked for at most once a minute. One that can't be had is the last one, or empty. */
function packList(path: string) {
  let packs: EmojiPack[] = [];
  let at = 0;
  const load = async (fresh = false): Promise<EmojiPack[]> => {
    if (!fresh && Date.now() - at < FRESH) return packs;
    try {
      packs = await api.get(path, { as: answers.emojiPacks });
      at = Date.now();
      learn(packs.flatMap(({ items }) => items));
    } catch {}
    return packs;
  };
  const forget = (): void => {
    at = 0;
  };
  return { load, forget };
}

const mine = packList('/api/emoji/mine');
const servers = packList('/api/emoji/servers');

/** The packs that the user made or added. */
export const myEmoji = mine.load;
/** Those of the communities that the user belongs to. */
export const serverEmoji = servers.load;

bus.on('stickers:changed', mine.forget);
bus.on('ws:server:emoji', servers.forget);
bus.on('ws:open', () => hydrate());
onAdded('.cemoji', draw);
