import type { Chat } from './chats';
import type { MediaSize, StoredFile } from './media';
import type { Reaction } from './messages';
import type { Face, User } from './people';

/** A post of a person. */
export interface Post {
  id: number;
  author: User;
  created_at: number;
  /** With the same markup as messages. */
  text: string;
  media: PostMedia[];
  repost?: PostSource | null;
  /** By the reader. */
  liked: boolean;
  likes: number;
  comments: number;
  views?: number;
}

/** The source of a repost. */
export interface PostSource extends Pick<Face, 'avatar' | 'color'> {
  title: string;
  type: Chat['type'];
  chat_id: number;
  message_id: number;
}

export type PostMedia = PostPicture | PostAudio | PostFile;

export interface PostPicture extends MediaSize {
  type: 'image' | 'video';
  url: string;
}

export interface PostAudio extends Pick<StoredFile, 'name' | 'size'> {
  type: 'audio';
  url: string;
  title?: string;
  artist?: string;
  duration?: number;
  cover?: string | null;
}

export interface PostFile extends StoredFile {
  type: 'file';
  url: string;
}

/** A message of a channel within the feed. `id` is that of the message. */
export interface ChannelPost {
  kind: 'channel';
  id: number;
  chat: Pick<Chat, 'id' | 'title' | 'avatar' | 'avatar_video' | 'color' | 'verified' | 'member' | 'username'>;
  created_at: number;
  text: string;
  media?: PostPicture[];
  reactions?: (Reaction & { count?: number })[];
  /** The reader's reactions. */
  reacted?: string[];
  comments: number;
  views?: number;
}

export interface FeedPage {
  items: (Post | ChannelPost)[];
  /** Where the next page begins. */
  cursor?: number | string | null;
  end?: boolean;
}

/** Suggestions in the feed. */
export interface FeedSuggestions {
  channels: (Pick<Chat, 'id' | 'title' | 'avatar' | 'color' | 'verified'> & { members: number })[];
  people: (User & { mutual?: number })[];
  /** The most liked posts of the week. */
  trending: Pick<Post, 'id' | 'author' | 'text' | 'likes' | 'comments'>[];
}
