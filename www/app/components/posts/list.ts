import type { ChannelPost, Post } from '#common/types';
import { after, afterFrame } from '#core/async';
import { bus } from '#core/bus';
import { untilLoaded } from '#core/net/untilanswered';
import { newsOf, noteChanged } from '#core/since';
import { onAdded } from '#kit/added';
import { $, type Html } from '#kit/html';
import { isStill } from '#kit/motion';
import { type Page, type RemoteList, remoteList } from '#kit/remotelist';
import { type AnyPost, drawPost, folds, keyOf, POST_ACTS, type PostAct } from './card';
import { skeletonPosts } from './skeleton';
import './posts.css';

declare module '#core/events' {
  interface Events {
    /** A person's post was deleted, by id. */
    'post:gone': number;
  }
}

/** An element between posts, by name. */
export interface Between {
  between: string;
}

export type Item = AnyPost | Between;
type Cursor = number | string;

/** Changes to the record of a post, or its deletion. */
type News = (Partial<Post> | Partial<ChannelPost>) & { gone?: boolean };

interface Options {
  /** Loads a page. */
  load(request: { after?: Cursor; signal?: AbortSignal }): Promise<Page<Item, Cursor>>;
  empty: Html;
  /** Draws an element between posts. Its taps are up to the caller. */
  between?(name: string): Html;
  signal: AbortSignal;
}

/** The module with all acts loads after the posts. */
const withActs = () => import('./acts');

/** Higher texts are folded, in pixels. */
const HIGH = 200;

const key = (item: Item): string => ('between' in item ? item.between : keyOf(item));

/** A list of posts by people and channels. It handles all taps on them. */
export function postList(box: HTMLElement, { load, empty, between, signal }: Options): RemoteList<Item> {
  const act = (name: PostAct) => async (item: Item, element: HTMLElement) => {
    if (!('between' in item)) await (await withActs()).acts[name](item, element, (news = {}) => renew(key(item), news));
  };
  /** For each request on its way, the changes to posts since it was sent. Its answer may lack them. */
  const journals = new Set<Record<string, News>>();
  const renew = (of: string, answer: News) => {
    const news = newsOf(of, answer);
    noteChanged(of, Object.keys(news), answer);
    for (const since of journals) since[of] = { ...since[of], ...news };
    const post = list.items.find((item) => key(item) === of);
    if (!post) return;
    Object.assign(post, news);
    list.refresh(of);
  };
  const list: RemoteList<Item> = remoteList<Item, Cursor>(box, {
    async load(request) {
      const since: Record<string, News> = {};
      journals.add(since);
      const page = await load(request).finally(() => journals.delete(since));
      return { ...page, items: page.items.filter((item) => !Object.assign(item, since[key(item)]).gone) };
    },
    key,
    empty,
    signal,
    row: (item) => ('between' in item ? between!(item.between) : drawPost(item)),
    acts: Object.fromEntries(POST_ACTS.map((name) => [name, act(name)])),
    waits: skeletonPosts,
    height: 480,
    look: 'posts',
  });

  // Whether a text is too high depends on its width. Hidden texts have none.
  const texts = new ResizeObserver((entries) => {
    for (const { target, contentRect } of entries) {
      const post = target.closest<HTMLElement>('.post')?.dataset.key;
      const folded = post && folds.get(post);
      if (!post || !contentRect.width || folded === false) continue;
      const long = folded ? target.scrollHeight > target.clientHeight : contentRect.height > HIGH;
      if (long === !!folded) continue;
      if (long) folds.set(post, true);
      else folds.delete(post);
      list.refresh(post);
    }
  });
  signal.addEventListener('abort', () => texts.disconnect());
  onAdded('.post-text', (text) => texts.observe(text), { root: box, signal });

  const redraw = () => {
    if (list.items.length) list.show(list.items);
  };
  const drop = (gone: string) => {
    if (list.items.some((item) => key(item) === gone)) list.show(list.items.filter((item) => key(item) !== gone));
  };
  const leave = (id: number) => {
    const gone = `post ${id}`;
    renew(gone, { gone: true });
    $(`[data-key="${gone}"]`, box)?.classList.add('leave');
    after(isStill() ? 0 : 350, () => drop(gone), signal);
  };
  // Posts that others delete stay until they are out of sight, so that the list doesn't jump.
  const deleted = new Set<string>();
  const letGo = (gone: string) => {
    deleted.delete(gone);
    drop(gone);
  };
  const looked = new IntersectionObserver((entries) => {
    for (const { target, isIntersecting } of entries) if (!isIntersecting) letGo((target as HTMLElement).dataset.key!);
  });
  signal.addEventListener('abort', () => looked.disconnect());
  const onDeleted = (gone: string) => {
    renew(gone, { gone: true });
    const row = $(`[data-key="${gone}"]`, box);
    if (!row?.checkVisibility({ visibilityProperty: true })) return drop(gone);
    deleted.add(gone);
    looked.observe(row);
  };
  bus.on('ws:post:comments', ({ id, count }) => renew(`post ${id}`, { comments: count }), { signal });
  bus.on('ws:comments', ({ id, count }) => renew(`channel ${id}`, { comments: count }), { signal });
  bus.on('ws:post:likes', ({ id, ...hearts }) => renew(`post ${id}`, hearts), { signal });
  bus.on('posts:sound', redraw, { signal });
  bus.on('me:changed', redraw, { signal });
  bus.on('minute', redraw, { signal });
  bus.on('post:gone', leave, { signal });
  bus.on('ws:post:deleted', ({ id }) => onDeleted(`post ${id}`), { signal });
  bus.on('msg:delete', ({ id }) => onDeleted(`channel ${id}`), { signal });
  bus.on('tab:show', () => deleted.forEach(letGo), { signal });
  void afterFrame()
    .then(() => untilLoaded(withActs))
    .then(({ tendPosts }) => signal.aborted || tendPosts(box, signal));
  return list;
}
