/*
 * Draws the tabs of a profile and keeps the open one up to date. drawParts() gives each part a
 * pane; when the pane is drawn, the part's function from DRAW fills it and returns a function that
 * updates it. After the profile was loaded again, update() compares the open part's facts with
 * those last drawn and updates it only if they differ. The signal passed to each drawer ends its
 * listeners and requests.
 */
import { PER_PAGE } from '#common/limits';
import type { PostPicture, UserProfile } from '#common/types';
import { giftsSection } from '#components/giftshelf';
import { postList } from '#components/posts/list';
import { keepFace, writeCard } from '#components/posts/write';
import { ACROSS, inRows, shotsRow } from '#components/shots';
import { trackList } from '#components/tracks';
import * as answers from '#core/answers';
import * as more from '#core/answers-more';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { onActs } from '#kit/actions';
import { $, fill, type Html, h, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { LongList } from '#kit/longlist';
import { remote } from '#kit/remote';
import { pageBefore } from '#kit/remotelist';
import { emptyState, skeletonList } from '#kit/states';
import { type Pane, type Tabs, tabs } from '#kit/tabs';
import { openMusic, openViewer, uploadTracks } from '#screens';
import { give, publish } from './acts';
import { isHidden, PARTS, type PartName, type Profile } from './profile';

/** Draws a part and returns a function that updates it. */
type Draw = (profile: Profile, pane: HTMLElement, signal: AbortSignal) => () => unknown;

/**
 * Only music and gifts have words of their own; for the other parts paneOf() falls back to a
 * common sentence.
 */
const LOCKED: Partial<Record<PartName, string>> = { music: 'Пользователь скрыл свою музыку', gifts: 'Пользователь скрыл подарки' };

const drawPosts: Draw = (profile, pane, signal) => {
  const { id, own } = profile;
  onActs(pane, { post: () => publish(profile) });
  // The empty div must stay last, because postList() below takes it as its place. On the user's
  // own profile the card for writing stands above it.
  fill(pane, html`${own && writeCard('post')}<div></div>`);
  if (own) keepFace(pane, signal);
  return postList(pane.lastElementChild as HTMLElement, {
    load: async ({ after }) => {
      // The first page has no `after`, so Number() gives NaN or 0 and `||` turns it into
      // undefined. The address then has no `before`, and the newest posts come.
      const before = Number(after) || undefined;
      const found = await api.get(`/api/users/${id}/posts${before ? `?before=${before}` : ''}`, { as: answers.posts, signal });
      return pageBefore(found, PER_PAGE.posts, before);
    },
    empty: emptyState('edit', own ? 'Опубликуйте первый пост — его увидят друзья в ленте' : 'Постов пока нет'),
    signal,
  }).reload;
};

function drawShots(shots: readonly PostPicture[], empty: Html, pane: HTMLElement, signal: AbortSignal): void {
  if (!shots.length) return fill(pane, empty);
  // This also runs on updates, so the former list or empty notice has to go first.
  pane.replaceChildren();
  const rows = inRows(shots);
  // The viewer wants the position among all shots, but a button only knows its place in the row.
  // With three in a row, place 1 in the third row gives 2 * 3 + 1 = 7. Rows are found by identity,
  // so `rows` must be the same array that is shown.
  const list = new LongList<PostPicture[]>(pane.appendChild(h(html`<div></div>`)), {
    key: (row) => rows.indexOf(row),
    row: (row) => shotsRow(row),
    height: 130,
    acts: { show: (row, { dataset }) => openViewer(shots, rows.indexOf(row) * ACROSS + Number(dataset.at)) },
    signal,
  });
  list.show(rows);
}

/**
 * The first call fixes what differs between photos and videos, the second draws into a pane.
 * draw() reads `profile.user` anew each time, so calling it after a reload shows the new pictures.
 */
const shots =
  (name: 'photos' | 'videos', sign: IconName, ownNone: string, none: string): Draw =>
  (profile, pane, signal) => {
    const draw = () => drawShots(profile.user[name] ?? [], emptyState(sign, profile.own ? ownNone : none), pane, signal);
    draw();
    return draw;
  };

/** The music's own page has the rest. */
const MOST_TRACKS = 50;

/**
 * The upload button works because drawMusic() listens for `upload` on the whole pane.
 */
const noMusic = (own: boolean): Html =>
  own
    ? emptyState(
        'music',
        'Загрузите треки — их смогут послушать друзья',
        '',
        html`<button type="button" class="btn soft" data-act="upload">${icon('upload', 20)}Загрузить музыку</button>`,
      )
    : emptyState('music', 'Музыки пока нет');

const drawMusic: Draw = (profile, pane, signal) => {
  const { id, own } = profile;
  const list = remote(pane, {
    // The user's own music is asked for without an id.
    load: () => api.get(own ? '/api/music' : `/api/music?user_id=${id}`, { as: more.tracks, signal }),
    draw(tracks) {
      if (!tracks.length) return noMusic(own);
      // Inside draw() this hides the imported module `more`, which `load` above uses. Others get
      // the button from the 51st track on; the owner has it with any number of tracks, since it
      // also leads to their own music page.
      const more = own || tracks.length > MOST_TRACKS;
      fill(
        pane,
        html`<div class="list"></div>${more && html`<button type="button" class="btn wide p-all" data-act="music">${own ? 'Моя музыка' : 'Вся музыка'}</button>`}`,
      );
      // At most 50 tracks are shown, but the list is also handed all of them.
      trackList($('.list', pane)!, { signal }).show(tracks.slice(0, MOST_TRACKS), tracks);
    },
    waits: html`<div class="list">${skeletonList()}</div>`,
    signal,
  });
  // The listeners sit on the pane and not on the buttons, so they are set once and still work when
  // a reload draws new buttons.
  onActs(pane, {
    upload: () => uploadTracks(() => void list.reload()),
    music: () => openMusic(profile.user),
  });
  return list.reload;
};

const drawGifts: Draw = (profile, pane, signal) => {
  const { id, own } = profile;
  onActs(pane, { gift: () => void give(profile) });
  // A gift may arrive while the user is looking at this part.
  if (own) bus.on('ws:message', ({ type }) => type === 'gift' && void profile.reload(), { signal });
  return remote(pane, {
    load: () => giftsSection(id, own, () => void profile.reload()),
    draw(shelf) {
      fill(
        pane,
        html`<div></div>${!own && html`<button type="button" class="btn wide p-all" data-act="gift">${icon('gift', 20)}Подарить подарок</button>`}`,
      );
      // Without a shelf the empty div stays, and the button for giving still stands below it.
      if (shelf) pane.firstElementChild!.replaceWith(shelf);
    },
    waits: html`<div class="p-wait"><span class="spin"></span></div>`,
    signal,
  }).reload;
};

/**
 * The record type makes the compiler ask for a drawer for each part, so a new PartName can't be
 * forgotten here.
 */
const DRAW: Record<PartName, Draw> = {
  posts: drawPosts,
  photos: shots('photos', 'image', 'Фото из ваших постов появятся здесь', 'Фотографий пока нет'),
  videos: shots('videos', 'video', 'Видео из ваших постов появятся здесь', 'Видео пока нет'),
  music: drawMusic,
  gifts: drawGifts,
};

/** The fields of the profile that belong to each part. When they change, the part is updated. */
const FACTS: Record<PartName, (user: UserProfile) => unknown> = {
  // For posts, music and gifts the number stands for the whole part, so a change that leaves the
  // number the same causes no update. Photos and videos are compared in full.
  posts: ({ stats }) => stats?.posts,
  photos: ({ photos }) => photos,
  videos: ({ videos }) => videos,
  music: ({ stats }) => stats?.music,
  gifts: ({ stats }) => stats?.gifts,
};

export interface Parts extends Tabs<PartName> {
  /** Runs after the profile was loaded again. */
  update(): void;
}

/** Draws the tabs below the profile's head: posts, photos, videos, music and gifts. */
export function drawParts(profile: Profile, box: HTMLElement, start: PartName | undefined, signal: AbortSignal): Parts {
  // The updater of the part that was drawn last. It does nothing until a part has been drawn.
  let refresh: () => unknown = () => {};
  // The facts at the last drawing, as JSON, so that lists are compared by content and not by
  // identity.
  let drawn = '';
  // JSON.stringify(undefined) gives undefined and not a string, so a missing fact is turned into
  // null first.
  const factsOf = (name: PartName): string => JSON.stringify(FACTS[name](profile.user) ?? null);

  const paneOf = (name: PartName): Pane => ({
    label: PARTS[name],
    draw(pane, life) {
      // Noted for a hidden part too, so that update() doesn't compare with the facts of the tab
      // that was open before.
      drawn = factsOf(name);
      if (isHidden(profile, name)) fill(pane, emptyState('lock', LOCKED[name] ?? 'Пользователь скрыл посты, фото и видео'));
      else refresh = DRAW[name](profile, pane, life);
    },
  });
  const panes = Object.fromEntries((Object.keys(PARTS) as PartName[]).map((name) => [name, paneOf(name)])) as Record<PartName, Pane>;
  // `refresh` and `drawn` are declared above this call because a pane's draw() sets both.
  const bar = tabs(box, panes, { label: 'Что есть в профиле', start, signal });
  // Adds update() to the tab bar itself instead of a copy, so `bar.current` is the tab open at the
  // time of the call.
  return Object.assign(bar, {
    update() {
      // If the posts tab was drawn with 12 posts and the reloaded profile says 13, "13" differs
      // from "12" and the list is loaded again.
      const now = factsOf(bar.current);
      if (now === drawn) return;
      drawn = now;
      // Drawing a hidden part doesn't set `refresh`, which may still belong to another tab, so it
      // must not run for a hidden one.
      if (!isHidden(profile, bar.current)) refresh();
    },
  });
}
