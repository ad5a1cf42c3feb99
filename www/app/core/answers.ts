/*
 * Builds the checks for answers about people, chats, messages, posts and the feed. Each takes an
 * unknown value and returns a typed one, or undefined, which `api` turns into an error. Lists go
 * through `all`, which drops bad entries and gives an empty list where none came, hence the `!`
 * after such calls.
 */
import type { ChannelPost, FeedPage, FeedSuggestions, FriendLists, Post, PostMedia, PostPicture } from '#common/types';
import {
  all,
  type Check,
  checkChat,
  checkMember,
  checkMessage,
  checkUser,
  list,
  number,
  object,
  record,
  text,
  time,
  word,
} from './records';

/**
 * Checks for the service's answers: `api.get(path, { as: people })`. Odd records are mended or dropped. Answers that only one family asks
 * for have their checks there.
 */

export const people = all(checkUser);
export const members = all(checkMember);
export const messages = all(checkMessage);
export const chats = all(checkChat);
export const texts = all(text);

/**
 * Gives three lists whatever came, so a screen can read their lengths: `incoming: 'нет'` becomes
 * [].
 */
export const friendLists: Check<FriendLists> = (value) => {
  const { friends, incoming, outgoing } = object<FriendLists>(value) ?? {};
  return { friends: people(friends)!, incoming: people(incoming)!, outgoing: people(outgoing)! };
};

const attachment = record<PostMedia>({ type: word, url: text }, ['type', 'url']);
/**
 * A post without a usable author is dropped as a whole, while missing numbers such as `likes`
 * become 0. `views` has no fallback.
 */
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
export const picture = record<PostPicture>({ type: word, url: text }, ['type', 'url']);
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
/**
 * Any record whose `kind` isn't 'channel' is checked as a person's post, and so needs an `author`
 * instead of a `chat`.
 */
const anyPost = (value: unknown) => (object<ChannelPost>(value)?.kind === 'channel' ? channelPost(value) : post(value));
/**
 * An answer that isn't an object fails here, unlike in `friendLists`. Fields other than `items`,
 * such as `cursor`, pass through unchecked.
 */
export const feedPage: Check<FeedPage> = (value) => {
  const page = object<FeedPage>(value);
  return page && { ...page, items: all<Post | ChannelPost>(anyPost)(page.items)! };
};
export const suggestions: Check<FeedSuggestions> = (value) => {
  // `people` is renamed because the check of that name is needed below.
  const { channels, people: known, trending } = object<FeedSuggestions>(value) ?? {};
  type Channel = FeedSuggestions['channels'][number];
  type Trend = FeedSuggestions['trending'][number];
  return {
    channels: all(record<Channel>({ id: number, title: text, members: number }, ['id'], { title: '', members: 0 }))(channels)!,
    people: people(known)!,
    trending: all(record<Trend>({ id: number, author: checkUser, text }, ['id', 'author'], { text: '' }))(trending)!,
  };
};
