/*
 * Handles what people do with posts: writing, reposting from channels, liking, commenting and
 * deleting. Requests for a single post first fetch it through postOf, which checks that the reader
 * may see it, then change the database and last tell connected people. The handlers that create
 * something return only an id, from which a second function builds the answer. Which likes were
 * announced and who has comments open is kept in memory, so it is lost with a restart.
 */
import { quoted } from '#common/format';
import { LENGTHS, MOST_OF, PER_PAGE } from '#common/limits';
import type { Comment } from '#common/records/comments';
import type { Post, PostMedia } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { OwnCall } from '../base/routes';
import type { Service } from '../base/service';
import { seenMessage } from '../messages/access';
import { messageFor } from '../messages/records';
import { tagsOf } from '../messages/tags';
import { friendsOf } from '../people/friendship';
import { isBlocked } from '../people/privacy';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { uploaded } from '../uploads/files';
import { picturesOf } from './channelposts';
import { mayRead, postFor, readablePost } from './records';
import type { PostCommentRow, PostRow } from './tables';

/** For so many posts, the service remembers who has the comments open. */
const MOST_FOLLOWED = 1000;

/**
 * Sizes and durations come from the client and are only hints, so a bad one becomes 0 instead of a
 * refusal: 640 stays, while -1, '640', NaN and 1e6 give 0.
 */
const number = (value: unknown): number => (typeof value === 'number' && value >= 0 && value < 1e6 ? value : 0);

/** An attachment with what the service knows about the file. */
function checkMedia(service: Service, sent: unknown, by: number): PostMedia {
  const media = check.fields(sent, 'Вложение');
  const type = check.oneOf(media.type, ['image', 'video', 'audio', 'file'], 'Вложение');
  const { url, file } = uploaded(service, media.url, by);
  if (file.virus) refuse(400, `В файле ${quoted(file.name)} найден вирус`);
  // Name, size and type are taken from the stored file, not from what the request says about it.
  const { name, size, mime } = file;
  if (type === 'file') return { type, url, name, size, mime };
  // A missing or invalid duration becomes undefined, so that it isn't shown as 0.
  const duration = number(media.duration) || undefined;
  if (type !== 'audio') return { type, url, w: number(media.w), h: number(media.h), duration };
  const [title, artist] = [check.text(media.title, 'Название', 200), check.text(media.artist, 'Исполнитель', 200)];
  return { type, url, title, artist, duration, cover: media.cover ? uploaded(service, media.cover).url : null, name, size };
}

/** Adds a post to the feed. The caller has checked that its author may write. */
export function publish({ db }: Service, row: Omit<PostRow, 'id'>): PostRow {
  // The post has to be added first, as its tags refer to the id it gets here.
  const post = db.add('posts', row);
  for (const tag of tagsOf(post.text)) db.add('post_tags', { tag, post_id: post.id });
  return post;
}

/** Connected people who can read this author's posts. */
const readersOf = (service: Service, author: number) => service.realtime.connected().filter((id) => mayRead(service, author, id));

/** Deletes a post. */
export function unpublish(service: Service, { id, user_id }: PostRow): void {
  // The readers can still be found after the deletion, because that depends on the author and not
  // on the post.
  service.db.delete('posts', id);
  service.realtime.send(readersOf(service, user_id), 'post:deleted', { id });
}

/** So many likes are remembered as announced. */
const MOST_TOLD = 10_000;

/** Requests to write, like and comment on posts. */
export function posts(service: Service): void {
  const { db, events, realtime, routes } = service;

  const postOf = (id: number, me: UserRow) => readablePost(service, id, me.id);
  // Sends nothing when people like or comment on their own posts.
  const tellAuthor = ({ id, user_id }: PostRow, me: UserRow, kind: 'like' | 'comment', text?: string) => {
    if (user_id !== me.id) realtime.send([user_id], 'notify', { kind, user: faceOf(service, me, user_id), text, post_id: id });
  };
  // Pairs of post and person whose like was announced, such as '12 7' for person 7 and post 12.
  const told = new Set<string>();
  // Puts the post into the feed table, without which no feed would show it, and tells those who
  // can read it. Returns the id that the keyed routes expect.
  const announce = (post: PostRow): number => {
    db.add('feed', { post_id: post.id });
    const friends = new Set(friendsOf(service, post.user_id));
    realtime.send(readersOf(service, post.user_id), 'post', (id) => ({ author_id: post.user_id, friend: friends.has(id) }));
    return post.id;
  };
  // Reads the post afresh by its id, so a request repeated with the same key can be answered like
  // the first one without writing again.
  const published = (id: number, { me }: OwnCall): Post => postFor(service, postOf(id, me), me.id);

  const write = ({ me, body }: OwnCall): number => {
    const text = check.text(body.text, 'Пост', LENGTHS.post);
    const media = check.list(body.media ?? [], 'Вложения', MOST_OF.attachments).map((one) => checkMedia(service, one, me.id));
    if (!text && !media.length) refuse(400, 'Напишите что-нибудь');
    return announce(publish(service, { user_id: me.id, text, media, created_at: Date.now() }));
  };
  routes.keyed('POST /api/posts', write, published);

  const repost = ({ me, id, body }: OwnCall & { id: number }): number => {
    const { message, chat } = seenMessage(service, id, me);
    const { type, text: said = '', media, price } = messageFor(service, message, me.id);
    if (chat.type !== 'channel' || type === 'system') refuse(400, 'В ленту попадают публикации каналов');
    // A repost copies text and pictures to readers outside the channel, so anything that costs
    // money or isn't public has to stop here.
    if (price || chat.sub_price || !chat.is_public) refuse(403, 'Эту публикацию видят только подписчики канала');
    const comment = check.text(body.text, 'Комментарий', LENGTHS.post);
    // The user's comment comes first, then the channel's text as a quote.
    const quoted = comment && said ? said.replace(/^/gm, '> ') : said;
    // The comment 'Да' on the text 'A' and 'B' in two lines gives three lines: 'Да', '> A', '> B'.
    // Without a comment the channel's text stands alone and unquoted, and an empty part leaves no
    // blank line.
    const text = [comment, quoted].filter(Boolean).join('\n');
    return announce(publish(service, { user_id: me.id, text, media: picturesOf({ type, media }), source_id: id, created_at: Date.now() }));
  };
  routes.keyed('POST /api/messages/:id/repost', repost, published);

  routes.on('GET /api/users/:id/posts', ({ me, id, query }): Post[] => {
    // A profile closed to this reader looks like one without posts, not like an error.
    if (!mayRead(service, id, me.id)) return [];
    const before = check.number(query.get('before'), Number.MAX_SAFE_INTEGER);
    const own = db.all<PostRow>`SELECT * FROM posts WHERE user_id = ${id} AND id < ${before} ORDER BY id DESC LIMIT ${PER_PAGE.posts}`;
    return own.map((post) => postFor(service, post, me.id));
  });

  routes.on('DELETE /api/posts/:id', ({ me, id }) => {
    const post = postOf(id, me);
    if (post.user_id !== me.id) refuse(403, 'Удалить можно только свой пост');
    unpublish(service, post);
  });

  routes.on('POST /api/posts/:id/like', ({ me, id, body }): Pick<Post, 'liked' | 'likes'> => {
    const post = postOf(id, me);
    const was = !!db.get('post_likes', id, me.id);
    // The body may name the wanted state; without it the like is turned over. The two conditions
    // below act only on a real change, so asking twice for the same state neither adds a second
    // row nor deletes a missing one.
    const liked = check.turned(body.on, was);
    if (was && !liked) db.delete('post_likes', id, me.id);
    if (liked && !was) {
      db.add('post_likes', { post_id: id, user_id: me.id });
      // Liking again after taking it back doesn't notify the author twice.
      const heart = `${id} ${me.id}`;
      if (!told.has(heart)) tellAuthor(post, me, 'like');
      // Emptied before the new entry is added, so the latest like is still remembered. Older ones
      // are forgotten, and repeating one of those notifies the author once more.
      if (told.size > MOST_TOLD) told.clear();
      told.add(heart);
    }
    // Asked only after the change above, so the count includes it. The flag differs between
    // readers and is worked out for each.
    const heartsFor = (reader: number) => {
      const { liked, likes } = postFor(service, post, reader);
      return { liked, likes };
    };
    // The set keeps authors who like their own post from getting the frame twice.
    realtime.send([...new Set([post.user_id, me.id])], 'post:likes', (reader) => ({ id, ...heartsFor(reader) }));
    return heartsFor(me.id);
  });

  const commentFor = ({ id, text, created_at, user_id }: PostCommentRow, me: UserRow): Comment => {
    return { id, text, created_at, user: faceOf(service, db.get('users', user_id) as UserRow, me.id) };
  };

  /** Who has opened the comments of a post lately. They get new ones. */
  const followers = new Map<number, Set<number>>();
  // A Map keeps the order of insertion, so deleting and setting the entry again moves the post to
  // the end. The first key is then the post whose comments were opened longest ago, and it is
  // dropped when a 1001st post comes in.
  const follow = (post: number, me: UserRow) => {
    const known = followers.get(post) ?? new Set();
    followers.delete(post);
    followers.set(post, known.add(me.id));
    if (followers.size > MOST_FOLLOWED) followers.delete(followers.keys().next().value as number);
  };
  // Called after each added or deleted comment, so the count is the new one. It covers all
  // comments, also those that a reader doesn't get to see because of a block.
  const tellFollowers = ({ id, user_id }: PostRow, me: UserRow) => {
    const count = db.number`SELECT count(*) FROM post_comments WHERE post_id = ${id}`;
    realtime.send([...new Set([user_id, me.id, ...(followers.get(id) ?? [])])], 'post:comments', { id, count });
  };

  routes.on('GET /api/posts/:id/comments', ({ me, id }) => {
    const post = postOf(id, me);
    // Comes after postOf, which refuses those who can't read the post, so they don't become
    // followers.
    follow(id, me);
    return db.all<PostCommentRow>`SELECT * FROM post_comments WHERE post_id = ${post.id} ORDER BY id`
      .filter(({ user_id }) => !isBlocked(service, me.id, user_id))
      .map((comment) => commentFor(comment, me));
  });

  const comment = ({ me, id, body }: OwnCall & { id: number }): number => {
    const post = postOf(id, me);
    // The last argument asks for at least one character, so an empty comment is refused before
    // anybody is notified.
    const text = check.text(body.text, 'Комментарий', LENGTHS.comment, 1);
    tellAuthor(post, me, 'comment', text);
    const written = db.add('post_comments', { post_id: id, user_id: me.id, text, created_at: Date.now() });
    tellFollowers(post, me);
    return written.id;
  };
  const commentOf = (id: number): PostCommentRow => db.get('post_comments', id) ?? refuse(404, 'Комментарий не найден');
  routes.keyed('POST /api/posts/:id/comments', comment, (id, { me }) => commentFor(commentOf(id), me));

  routes.on('DELETE /api/comments/:id', ({ me, id }) => {
    const comment = commentOf(id);
    const post = postOf(comment.post_id, me);
    // Comments may be deleted by whoever wrote them and by the author of the post they stand
    // under.
    if (![comment.user_id, post.user_id].includes(me.id)) refuse(403, 'Удалить можно только свой комментарий');
    db.delete('post_comments', id);
    tellFollowers(post, me);
  });

  // Answers by filling in the object that came with the event, so whoever asks needn't know the
  // table. The field becomes undefined if there is no such post.
  events.on('post author', (asked) => {
    asked.user_id = db.get('posts', asked.post_id)?.user_id;
  });
}
