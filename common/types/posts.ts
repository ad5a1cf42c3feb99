import type { Chat } from './chats';
import type { MediaSize, StoredFile } from './media';
import type { Reaction } from './messages';
import type { Face, User } from './people';

/** What somebody writes for everybody. */
export interface Post {
  id: number;
  author: User;
  created_at: number;
  /** With the markup of messages. */
  text: string;
  media: PostMedia[];
  repost?: PostSource | null;
  /** By the reader. */
  liked: boolean;
  likes: number;
  comments: number;
  views?: number;
}

/** Where a repost comes from. */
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

/** A channel's message among the posts. Its id is that of the message. */
export interface ChannelPost {
  kind: 'channel';
  id: number;
  chat: Pick<Chat, 'id' | 'title' | 'avatar' | 'avatar_video' | 'color' | 'verified' | 'member' | 'username'>;
  created_at: number;
  text: string;
  media?: PostPicture[];
  reactions?: (Reaction & { count?: number })[];
  /** The emoji with which the reader has answered. */
  reacted?: string[];
  comments: number;
  views?: number;
}

export interface FeedPage {
  items: (Post | ChannelPost)[];
  /** Where the next page starts. */
  cursor?: number | string | null;
  end?: boolean;
}

/** Whom and what the reader may want to know. */
export interface FeedSuggestions {
  channels: (Pick<Chat, 'id' | 'title' | 'avatar' | 'color' | 'verified'> & { members: number })[];
  people: (User & { mutual?: number })[];
  /** The most loved posts of the week. */
  trending: Pick<Post, 'id' | 'author' | 'text' | 'likes' | 'comments'>[];
}
