import {
  all,
  type Check,
  checkChat,
  checkMember,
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
import type {
  ChannelPost,
  ContactEntry,
  CustomEmoji,
  EmojiPack,
  FeedPage,
  FeedSuggestions,
  FoundMessage,
  FriendLists,
  GiftCatalogItem,
  MusicArtist,
  MusicHome,
  MusicTrack,
  OwnedGift,
  PersonResult,
  Playlist,
  Post,
  PostMedia,
  PostPicture,
  Scheduled,
  Sticker,
  StickerPack,
  TagCount,
  UserMusic,
  UserProfile,
} from './types';

/**
 * What the service's answers hold, for `api.get(path, { as: people })`: an odd record is mended, or stays outside alone. What
 * only one family asks for stands there, built from the same pieces.
 */

export const people = all(checkUser);
export const members = all(checkMember);
export const messages = all(checkMessage);
export const chats = all(checkChat);
export const texts = all(text);

export const foundPeople = all(record<PersonResult>(PERSON as Fields<PersonResult>, ['id'], { name: '' }));
export const contacts = all(
  record<ContactEntry>({ user: checkUser as Check<ContactEntry['user']>, name: text, note: text }, ['user'], { name: '', note: '' }),
);
export const friendLists: Check<FriendLists> = (value) => {
  const { friends, incoming, outgoing } = object<FriendLists>(value) ?? {};
  return { friends: people(friends)!, incoming: people(incoming)!, outgoing: people(outgoing)! };
};

const foundChat = checkChat as unknown as Check<FoundMessage['chat']>;
export const foundMessages = all<FoundMessage>((value) => {
  const message = checkMessage(value) as FoundMessage | undefined;
  return message && foundChat(message.chat) && message;
});
export const tags = all(record<TagCount>({ tag: text, count: number }, ['tag'], { count: 0 }));
export const scheduled = all(
  record<Scheduled>({ id: number, type: word, text, media: object, send_at: time, refused: text }, ['id', 'send_at'], { type: 'text' }),
);

const track = record<MusicTrack>({ id: number, url: text, title: text, artist: text, duration: number, cover: text }, ['id', 'url'], {
  title: '',
  artist: '',
  duration: 0,
});
export const tracks = all(track);
export const playlist = record<Playlist>({ id: number, title: text, count: number, tracks: list(track) }, ['id'], { title: '', count: 0 });
export const playlists = all(playlist);
const playing = record<NonNullable<UserMusic['now_playing']>>({ title: text, artist: text }, ['title'], { artist: '' });
export const userMusic = record<UserMusic>({ profile_track: track, now_playing: playing, count: number }, [], { count: 0 });
const artists = all(record<MusicArtist>({ name: text, cover: text, tracks: number }, ['name'], { tracks: 0 }));
export const musicHome: Check<MusicHome> = (value) => {
  const { recent, chart, fresh, liked, artists: known, total } = object<MusicHome>(value) ?? {};
  const [heard, best, newest, loved] = [recent, chart, fresh, liked].map((list) => tracks(list)!);
  return { recent: heard, chart: best, fresh: newest, liked: loved, artists: artists(known)!, total: number(total) ?? 0 };
};

const LOOK = { name: text, emoji: text, media: text, price: number, limit: number, serial: number };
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

const attachment = record<PostMedia>({ type: word, url: text }, ['type', 'url']);
const post = record<Post>(
  {
    id: number,
    author: checkUser,
    created_at: time,
    text,
    media: list(attachment),
    repost: object,
    likes: number,
    comments: number,
    views: number,
  },
  ['id', 'author'],
  { text: '', media: [], created_at: 0, likes: 0, comments: 0 },
);
export const posts = all(post);
const channelFace = record<ChannelPost['chat']>({ id: number, title: text, avatar: text, username: text }, ['id'], { title: '' });
const picture = record<PostPicture>({ type: word, url: text }, ['type', 'url']);
const answered = record<NonNullable<ChannelPost['reactions']>[number]>({ emoji: text, users: list(number) }, ['emoji', 'users']);
const channelPost = record<ChannelPost>(
  {
    id: number,
    chat: channelFace,
    created_at: time,
    text,
    comments: number,
    views: number,
    media: list(picture),
    reactions: list(answered),
  },
  ['id', 'chat'],
  { text: '', created_at: 0, comments: 0 },
);
const anyPost = (value: unknown) => (object<ChannelPost>(value)?.kind === 'channel' ? channelPost(value) : post(value));
export const feedPage: Check<FeedPage> = (value) => {
  const page = object<FeedPage>(value);
  return page && { ...page, items: all<Post | ChannelPost>(anyPost)(page.items)! };
};
export const suggestions: Check<FeedSuggestions> = (value) => {
  const { channels, people: known, trending } = object<FeedSuggestions>(value) ?? {};
  type Channel = FeedSuggestions['channels'][number];
  type Trend = FeedSuggestions['trending'][number];
  return {
    channels: all(record<Channel>({ id: number, title: text, members: number }, ['id'], { title: '', members: 0 }))(channels)!,
    people: people(known)!,
    trending: all(record<Trend>({ id: number, author: checkUser, text }, ['id', 'author'], { text: '' }))(trending)!,
  };
};

const pictures = all(picture);
export const userProfile = record<UserProfile>(
  { ...(PERSON as Fields<UserProfile>), stats: object, hidden: object, mutual: people, photos: pictures, videos: pictures },
  ['id'],
  { name: '' },
);

export const sticker = record<Sticker>({ url: text, preview: text, emoji: text, kind: text }, ['url']);
export const stickerPack = record<StickerPack>({ id: number, title: text, stickers: list(sticker) }, ['id', 'stickers'], { title: '' });
export const stickerPacks = all(stickerPack);
const emoji = record<CustomEmoji>({ id: number, url: text, emoji: text, name: text }, ['id', 'url']);
export const customEmoji = all(emoji);
export const emojiPacks = all(record<EmojiPack>({ title: text, items: list(emoji) }, ['items'], { title: '' }));
