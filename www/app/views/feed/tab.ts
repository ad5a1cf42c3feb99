import type { Item } from '#components/posts/list';
import { keepFace, writeCard } from '#components/posts/write';
import { afterFrame } from '#core/async';
import { bus } from '#core/bus';
import { untilLoaded } from '#core/net/untilanswered';
import { isMe } from '#core/state';
import { onActs } from '#kit/actions';
import { choices, segmented } from '#kit/choices';
import { $, fill, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { smoothly } from '#kit/motion';
import type { RemoteList } from '#kit/remotelist';
import { FEEDS, type FeedName, feedList } from './feeds';
import { openComposer } from './screens';
import './feed.css';

/** Scrolled less than so many pixels, the user is still looking at the newest posts. */
const NEAR_TOP = 300;

/** After so many ms without a connection, new posts are likely. */
const AWAY = 60_000;

const frame = html`
  <div class="feed">
    <header class="topbar"><h1>Главная</h1><button class="icon-btn" data-act="write" title="Новый пост" aria-label="Новый пост">${icon('edit')}</button></header>
    <div class="feed-main">
      <div class="feed-pull"><span class="spin"></span></div>
      ${writeCard('write')}
      <div class="feed-bar">${segmented(
        'Лента',
        Object.entries(FEEDS).map(([value, feed]) => ({ value, label: html`${icon(feed.icon, 18)}${feed.label}` })),
        'foryou',
      )}</div>
      <div class="feed-new" hidden><button class="btn primary" data-act="newest">${icon('arrowUp', 20)}Новые публикации</button></div>
      <div class="feed-list"></div>
    </div>
    <aside class="feed-side"></aside>
  </div>`;

/** The tab exists as long as the application. */
export function drawTab(tab: HTMLElement): void {
  fill(tab, frame);
  keepFace(tab);

  let list: RemoteList<Item>;
  let shownFeed: FeedName;
  let shown = new AbortController();
  /** `meet.ts` loads after the first posts. */
  let meet: typeof import('./meet') | undefined;

  /** The number of new posts of others since the list was loaded, and the time of that. */
  let fresh = 0;
  let loadedAt = Date.now();
  const countFresh = (count: number) => {
    fresh = count;
    $('.feed-new', tab)!.hidden = !count || tab.scrollTop <= NEAR_TOP;
  };

  const renew = () => {
    if (!fresh || !tab.classList.contains('active')) return;
    if (tab.scrollTop < NEAR_TOP) void list.reload();
    // A hidden tab has no scroll position, so it only counts.
    else countFresh(fresh);
  };
  const catchUp = () => {
    // There were no frames about new posts while the connection was lost.
    fresh ||= 1;
    renew();
  };

  const show = (feed: FeedName) => {
    shownFeed = feed;
    shown.abort();
    shown = new AbortController();
    const box = h(html`<div class="feed-list enter"></div>`);
    $('.feed-list', tab)!.replaceWith(box);
    // Only the first posts slide in. Those that appear while scrolling don't.
    box.addEventListener('animationend', ({ target }) => (target as Element).closest('.post[data-key]') && box.classList.remove('enter'));
    list = feedList(box, feed, {
      suggestions: (name) => meet?.suggestions(name) ?? html`<div></div>`,
      onFresh() {
        loadedAt = Date.now();
        countFresh(0);
      },
      onBehind: catchUp,
      signal: shown.signal,
    });
  };
  show('foryou');
  choices($('.feed-bar > .segmented', tab)!, (feed) => {
    show(feed as FeedName);
    // The other feed may have been scrolled far down: the new one has to begin below the bar.
    const [bar, posts] = ['.feed-bar', '.feed-list'].map((part) => $(part, tab)!);
    if (posts.getBoundingClientRect().top < bar.getBoundingClientRect().bottom) posts.scrollIntoView();
  });

  const newest = async () => {
    $('.feed-new', tab)!.hidden = true;
    tab.scrollTo({ top: 0, behavior: smoothly() });
    await list.reload();
    // With smooth scrolling, posts that load on the way would stop it.
    tab.scrollTo({ top: 0, behavior: 'instant' });
  };
  onActs(tab, {
    write: () => openComposer(() => void newest()),
    newest: () => newest(),
  });
  bus.on('ws:post', ({ author_id, friend }) => {
    const own = isMe({ id: author_id });
    // The channel feed has no posts of people, and the "following" feed only those of friends and the user.
    if (shownFeed === 'channels' || (shownFeed === 'following' && !own && !friend)) return;
    // The user's own post doesn't show the "new posts" button.
    if (own) fresh++;
    else countFresh(fresh + 1);
  });
  bus.on('tab:show', renew);
  bus.on('resync', () => Date.now() - loadedAt >= AWAY && catchUp());
  bus.on('tab:reselect', (id) => {
    if (id === 'feed') void newest();
  });

  void afterFrame().then(async () => {
    const [part, { pullToRefresh }] = await untilLoaded(() => Promise.all([import('./meet'), import('./refresh')]));
    meet = part;
    const meetOthers = part.meeting(tab, () => list.refresh('meet', 'channels'));
    pullToRefresh(tab, $('.feed-pull', tab)!, () => {
      void meetOthers();
      return list.reload();
    });
  });
}
