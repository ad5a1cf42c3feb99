/** A picture of a pack. The kinds "tgs" and "webm" are animated, with `preview` as a still picture. */
export interface Sticker {
  url: string;
  kind?: string;
  preview?: string;
  emoji?: string;
  pack_id?: number;
}

/** Stickers are sent alone, emoji stand within texts. */
export type PackType = 'stickers' | 'emoji';

export interface StickerPack {
  id: number;
  title: string;
  /** From the service's own shop. */
  official?: boolean;
  owner_id?: number;
  /** The user has added it. */
  installed?: boolean;
  /** What the user would have to pay, in rubles. */
  price?: number;
  stickers: Sticker[];
}

/** An emoji for texts. Where it can't be shown, `emoji` takes its place. */
export interface CustomEmoji extends Sticker {
  id: number;
  /** Its name on a server. */
  name?: string;
}

export interface EmojiPack {
  title: string;
  items: CustomEmoji[];
  /** The server whose members can all use it. */
  server_id?: number;
}
