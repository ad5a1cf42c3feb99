import type { Post, PostPicture, PostSource } from '#common/types';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { allows, isBlocked } from '../people/privacy';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import type { PostRow } from './tables';

function sourceOf({ db }: Service, id: number | null | undefined): PostSource | null {
  const message = db.get('messages', id);
  const chat = db.get('chats', message?.chat_id);
  if (!message || !chat) return null;
  const { title, avatar = null, color, type } = chat;
  return { title, avatar, color, type, chat_id: chat.id, message_id: message.id };
}

/** The record of a post for one reader. */
export function postFor(service: Service, post: PostRow, reader: number): Post {
  const { db } = service;
  const { id, text, media, created_at } = post;
  return {
    id,
    text,
    media,
    created_at,
    author: faceOf(service, db.get('users', post.user_id) as UserRow, reader),
    repost: sourceOf(service, post.source_id),
    liked: !!db.get('post_likes', id, reader),
    likes: db.number`SELECT count(*) FROM post_likes WHERE post_id = ${id}`,
    comments: db.number`SELECT count(*) FROM post_comments WHERE post_id = ${id}`,
    views: db.number`SELECT count(*) FROM post_views WHERE post_id = ${id}`,
  };
}

/** Whether a reader can see an author's posts. If one has blocked the other, neither can. */
export function mayRead(service: Service, author: number, reader: number): boolean {
  const user = service.db.get('users', author);
  return !!user && !isBlocked(service, author, reader) && !isBlocked(service, reader, author) && allows(service, user, reader, 'posts');
}

/** A post that this reader can see, or a refusal. */
export function readablePost(service: Service, id: number, reader: number): PostRow {
  const post = service.db.get('posts', id);
  return post && mayRead(service, post.user_id, reader) ? post : refuse(404, 'Пост не найден');
}

/** The number of somebody's posts, and all their pictures and videos, newest first. */
export function postedBy({ db }: Service, user: number): { posts: number; photos: PostPicture[]; videos: PostPicture[] } {
  const own = db.all<PostRow>`SELECT * FROM posts WHERE user_id = ${user} ORDER BY id DESC`;
  const media = own.flatMap((post) => post.media);
  const ofType = (type: PostPicture['type']) => media.filter((one): one is PostPicture => one.type === type);
  return { posts: own.length, photos: ofType('image'), videos: ofType('video') };
}
