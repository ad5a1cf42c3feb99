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
  /** What stands there without a post. */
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

/** The first page of each feed lies on the device, for a time without a network. */
const keep = (feed: FeedName): string => `feed_${feed}`;
/** A start shows it at once, until the service has answered. It is read while the rest still loads. */
let atStart: Promise<FeedPage | null> | null = cget<FeedPage>(keep('foryou'));

const write = html`<button class="btn primary" data-act="write">${icon('edit', 20)}Написать пост</button>`;

/** The first page with what stands between its posts: whom and what the reader may want to know. */
function arrange(feed: FeedName, posts: FeedPage['items']): Item[] {
  if (!posts.length) return feed === 'foryou' ? [] : [{ between: 'empty' }, { between: 'channels' }];
  return feed === 'channels' ? posts : [...posts.slice(0, 2), { between: 'meet' }, ...posts.slice(2)];
}

interface Options {
  /** Draws the suggestions: all of them, or the channels alone. */
  suggestions(name: 'meet' | 'channels'): Html;
  /** The newest posts are on screen. */
  onFresh(): void;
  /** The newest posts could not be had before, and there is a connection again. */
  onBehind(): void;
  signal: AbortSignal;
}

export function feedList(box: HTMLElement, feed: FeedName, { suggestions, onFresh, onBehind, signal }: Options): RemoteList<Item> {
  const { none, icon: sign } = FEEDS[feed];
  const empty = emptyState(sign, none[0], none[1], feed === 'foryou' && write);
  /** What an earlier visit has left is on screen. */
  let old: FeedPage | null = null;
  /** The service hasn't answered for the newest posts. */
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
