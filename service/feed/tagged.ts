/*
 * Pages through the posts of one hashtag by descending id, then keeps those the reader may see.
 */
import type { Post } from '#common/types';
import type { Service } from '../base/service';
import type { UserRow } from '../people/tables';
import { mayRead, postFor } from './records';
import type { PostRow } from './tables';

const PAGE = 30;

/** Posts with a hashtag, newest first. `next` is the parameter for the next page. */
export function taggedPosts(service: Service, me: UserRow, tag: string, before: number): { posts: Post[]; next?: number | null } {
  const found = service.db.all<PostRow>`
    SELECT posts.* FROM post_tags JOIN posts ON posts.id = post_id
    WHERE tag = ${tag} AND post_id < ${before} ORDER BY post_id DESC LIMIT ${PAGE}`;
  const posts = found.filter(({ user_id }) => mayRead(service, user_id, me.id)).map((post) => postFor(service, post, me.id));
  // Judged by the rows found, not those left: with 30 found and 4 hidden, 26 posts go out and
  // `next` is the 30th id.
  return { posts, next: found.length === PAGE ? found.at(-1)?.id : null };
}
