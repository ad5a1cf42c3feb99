/*
 * Builds the checks that turn raw answers about contacts, search, music, gifts, profiles and
 * stickers into typed records. A `record` takes the checks of its fields, the names it can't do
 * without and the fallbacks for others; `all` applies it to a list and leaves out what fails.
 * Small checks are nested in bigger ones, so a bad sticker or track falls out of its pack or
 * playlist without taking the rest along.
 */
import type {
  ContactEntry,
  CustomEmoji,
  EmojiPack,
  FoundMessage,
  GiftCatalogItem,
  MusicArtist,
  MusicHome,
  MusicTrack,
  OwnedGift,
  PersonResult,
  Playlist,
  Scheduled,
  Sticker,
  StickerPack,
  TagCount,
  UserMusic,
  UserProfile,
} from '#common/types';
import { people, picture } from './answers';
import {
  all,
  type Check,
  checkChat,
  checkMessage,
  checkUser,
  type Fields,
  list,
  number,
  object,
  PERSON,
  record,
  text,
  time,
  word,
} from './records';

/** Checks like those of `answers.ts`, for answers that aren't needed at the start. */

export const foundPeople = all(record<PersonResult>(PERSON as Fields<PersonResult>, ['id'], { name: '' }));
export const contacts = all(
  record<ContactEntry>({ user: checkUser as Check<ContactEntry['user']>, name: text, note: text }, ['user'], { name: '', note: '' }),
);
const foundChat = checkChat as unknown as Check<FoundMessage['chat']>;
/**
 * A found message needs a usable chat as well. The check of the chat just decides whether the
 * message stays: its result isn't put into the message.
 */
export const foundMessages = all<FoundMessage>((value) => {
  const message = checkMessage(value) as FoundMessage | undefined;
  return message && foundChat(message.chat) && message;
});
export const tags = all(record<TagCount>({ tag: text, count: number }, ['tag'], { count: 0 }));
export const scheduled = all(
  record<Scheduled>({ id: number, type: word, text, media: object, send_at: time, refused: text }, ['id', 'send_at'], { type: 'text' }),
);

/**
 * A track can't do without `id` and `url`. `cover` has no fallback, so screens must expect tracks
 * without one.
 */
const track = record<MusicTrack>({ id: number, url: text, title: text, artist: text, duration: number, cover: text }, ['id', 'url'], {
  title: '',
  artist: '',
  duration: 0,
});
export const tracks = all(track);
export const playlist = record<Playlist>({ id: number, title: text, count: number, tracks: list(track) }, ['id'], { title: '', count: 0 });
export const playlists = all(playlist);
const playing = record<NonNullable<UserMusic['now_playing']>>({ title: text, artist: text }, ['title'], { artist: '' });
/**
 * With no required field, a user without any music still passes, with a `count` of 0.
 */
export const userMusic = record<UserMusic>({ profile_track: track, now_playing: playing, count: number }, [], { count: 0 });
const artists = all(record<MusicArtist>({ name: text, cover: text, tracks: number }, ['name'], { tracks: 0 }));
/**
 * An answer that isn't an object becomes a page of empty lists with a total of 0, so this check
 * doesn't make the request fail.
 */
export const musicHome: Check<MusicHome> = (value) => {
  const { recent, chart, fresh, liked, artists: known, total } = object<MusicHome>(value) ?? {};
  // The names on the left take the lists by position: both orders must change together.
  const [heard, best, newest, loved] = [recent, chart, fresh, liked].map((list) => tracks(list)!);
  return { recent: heard, chart: best, fresh: newest, liked: loved, artists: artists(known)!, total: number(total) ?? 0 };
};

const LOOK = { name: text, emoji: text, media: text, price: number, limit: number, serial: number };
/**
 * A gift on offer is dropped without a price, while `ownedGifts` shows a missing price as 0.
 */
export const giftCatalog = all(
  record<GiftCatalogItem>({ ...LOOK, key: text, left: number, tier: word }, ['key', 'price'], { name: '', emoji: '🎁' }),
);
export const ownedGifts = all(
  record<OwnedGift>({ ...LOOK, id: number, from: checkUser, message: text, created_at: time, tier: word }, ['id'], {
    name: '',
    emoji: '🎁',
    price: 0,
  }),
);

const pictures = all(picture);
export const userProfile = record<UserProfile>(
  { ...(PERSON as Fields<UserProfile>), stats: object, hidden: object, mutual: people, photos: pictures, videos: pictures },
  ['id'],
  { name: '' },
);

export const sticker = record<Sticker>({ url: text, preview: text, emoji: text, kind: text }, ['url']);
/**
 * A pack whose `stickers` isn't a list is dropped; one with some bad stickers stays with the good
 * ones.
 */
export const stickerPack = record<StickerPack>({ id: number, title: text, stickers: list(sticker) }, ['id', 'stickers'], { title: '' });
export const stickerPacks = all(stickerPack);
const emoji = record<CustomEmoji>({ id: number, url: text, emoji: text, name: text }, ['id', 'url']);
export const customEmoji = all(emoji);
export const emojiPacks = all(record<EmojiPack>({ title: text, items: list(emoji) }, ['items'], { title: '' }));
