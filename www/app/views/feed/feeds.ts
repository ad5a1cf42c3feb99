import type { FeedPage } from '#common/types';
import { type Item, postList } from '#components/posts/list';
import * as answers from '#core/answers';
import { api, offlineError } from '#core/api';
import { after as later } from '#core/async';
import { bus } from '#core/bus';
import { cget, cset } from '#core/device/cache';
import { type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import type { RemoteList } from '#kit/remotelist';
import { emptyState } from '#kit/states';

interface Feed {
  icon: IconName;
  label: string;
  /** The placeholder when the feed is empty. */
  none: [title: string, text: string];
}

export const FEEDS = {
  foryou: { icon: 'sparkles', label: 'Для вас', none: ['Лента пуста', 'Станьте первым, кто что-нибудь опубликует!'] },
  following: {
    icon: 'users',
    label: 'Подписки',
    none: ['Пока тихо', 'Подпишитесь на каналы и добавьте друзей — их публикации появятся здесь'],
  },
  channels: { icon: 'megaphone', label: 'Каналы', none: ['Нет публикаций каналов', 'Подпишитесь на интересные каналы'] },
} satisfies Record<string, Feed>;

export type FeedName = keyof typeof FEEDS;

/** The first page of each feed is stored on the device, for use without a network. */
const keep = (feed: FeedName): string => `feed_${feed}`;
/** The stored feed shows at the start until the service answers. It is read while other modules are still loading. */
let atStart: Promise<FeedPage | null> | null = cget<FeedPage>(keep('foryou'));

const write = html`<button class="btn primary" data-act="write">${icon('edit', 20)}Написать пост</button>`;

/** Adds the suggestions between the posts of the first page. */
function arrange(feed: FeedName, posts: FeedPage['items']): Item[] {
  if (!posts.length) return feed === 'foryou' ? [] : [{ between: 'empty' }, { between: 'channels' }];
  return feed === 'channels' ? posts : [...posts.slice(0, 2), { between: 'meet' }, ...posts.slice(2)];
}

interface Options {
  /** Draws the suggestions: people and channels, or channels only. */
  suggestions(name: 'meet' | 'channels'): Html;
  /** Called when the newest posts are on screen. */
  onFresh(): void;
  /** Called when the connection is back, after the newest posts couldn't be loaded. */
  onBehind(): void;
  signal: AbortSignal;
}

export function feedList(box: HTMLElement, feed: FeedName, { suggestions, onFresh, onBehind, signal }: Options): RemoteList<Item> {
  const { none, icon: sign } = FEEDS[feed];
  const empty = emptyState(sign, none[0], none[1], feed === 'foryou' && write);
  /** The stored page that is on screen until the service answers. */
  let old: FeedPage | null = null;
  /** The newest posts couldn't be loaded. */
  let behind = false;

  const ask = (after?: number | string): Promise<FeedPage> => {
    const where = new URLSearchParams({ tab: feed, ...(after && { cursor: String(after) }) });
    return api.get(`/api/feed?${where}`, { as: answers.feedPage, signal });
  };
  const first = async (): Promise<FeedPage> => {
    if (atStart && feed === 'foryou') {
      old = await atStart;
      atStart = null;
      if (old?.items?.length) {
        later(0, () => void list.reload(), signal);
        return old;
      }
    }
    try {
      const page = await ask();
      old = null;
      behind = false;
      void cset(keep(feed), page);
      onFresh();
      return page;
    } catch (error) {
      behind = true;
      if (offlineError(error) && !list.items.length) old = await cget<FeedPage>(keep(feed));
      if (!old?.items?.length || signal.aborted) throw error;
      return old;
    }
  };

  const list = postList(box, {
    async load({ after }) {
      const { items, cursor, end } = await (after ? ask(after) : first());
      const posts = items.filter((post) => post?.id);
      return { items: after ? posts : arrange(feed, posts), next: end ? null : cursor };
    },
    empty,
    between: (name) => (name === 'empty' ? empty : suggestions(name as 'meet' | 'channels')),
    signal,
  });
  bus.on('resync', () => behind && onBehind(), { signal });
  return list;
}
