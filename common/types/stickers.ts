/** One picture of a pack. The kinds "tgs" and "webm" move; `preview` is the still picture that stands for them. */
export interface Sticker {
  url: string;
  kind?: string;
  preview?: string;
  emoji?: string;
  pack_id?: number;
}

/** What the pictures of a pack are for: to be sent alone, or to stand in texts. */
export type PackType = 'stickers' | 'emoji';

export interface StickerPack {
  id: number;
  title: string;
  /** One of the service's own shop. */
  official?: boolean;
  owner_id?: number;
  /** The user has added it. */
  installed?: boolean;
  /** Rubles that the user would have to pay for it. */
  price?: number;
  stickers: Sticker[];
}

/** A picture for the middle of a text; `emoji` stands there for those who can't see it. */
export interface CustomEmoji extends Sticker {
  id: number;
  /** What a server calls it. */
  name?: string;
}

export interface EmojiPack {
  title: string;
  items: CustomEmoji[];
  /** The community whose members all have it. */
  server_id?: number;
}
