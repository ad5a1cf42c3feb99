import { musicCard } from '#components/musiccard';
import { tapText } from '#components/textacts';
import { api } from '#core/api';
import { bus } from '#core/bus';
import type { Events } from '#core/events';
import { userStatus } from '#core/presence';
import { state } from '#core/state';
import type { UserProfile } from '#core/types';
import { onActs } from '#kit/actions';
import { $, fill, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { glide } from '#kit/motion';
import { page } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { remote } from '#kit/remote';
import { skeletonList } from '#kit/states';
import type { Tabs } from '#kit/tabs';
import { boostCard, isReady } from '#screens';
import { actsOf } from './acts';
import { cells } from './cells';
import { closedNotice, mutualFriends, numbers } from './numbers';
import { drawParts } from './parts';
import type { PartName, Profile } from './profile';
import { refused, who } from './who';
import './profile.css';

const waits = html`<div class="p-cover"></div><div class="p-waits">${skeletonList(3)}</div>`;

/** Of others the page is told when they change; what neighbours draw stands in places of its own. */
const top = (profile: Profile): Html => {
  const { user } = profile;
  if (user.blocked_me) return refused(profile);
  const person = !user.is_bot;
  return html`
    ${who(profile)}${cells(profile)}
    <div class="p-place" data-id="votes" data-keep></div><div class="p-place" data-id="music" data-keep></div>
    ${person && (user.closed ? closedNotice(user) : numbers(user))}${mutualFriends(user)}`;
};

/** Whether there is more to see than who it is. */
const isOpen = ({ blocked_me, closed, is_bot }: UserProfile): boolean => !blocked_me && !closed && !is_bot;

/** Fills an element with a person's profile, and keeps it as the service has it. */
function showProfile(box: HTMLElement, id: number, own: boolean, signal: AbortSignal, named?: (user: UserProfile) => void): Profile {
  let parts: { shown: string; life: AbortController; tabs: Tabs<PartName> } | undefined;
  let card: AbortController | undefined;

  const part = (name: 'top' | 'parts'): HTMLElement => $(`.p-${name}`, box)!;
  const drawTop = () => {
    if (!profile.user || !part('top')) return;
    redraw(part('top'), top({ ...profile, user: userStatus(profile.user) }));
  };
  const drawMusicCard = async () => {
    card?.abort();
    card = new AbortController();
    const place = $('[data-id="music"]', box);
    const { hidden } = profile.user;
    const shown =
      place && isOpen(profile.user) && (own || !hidden?.music) ? await musicCard(id, AbortSignal.any([signal, card.signal])) : null;
    if (!card.signal.aborted) place?.replaceChildren(...(shown ? [shown] : []));
  };
  const drawVotes = () => {
    const place = $('[data-id="votes"]', box);
    if (!place || place.firstChild || !profile.user.is_bot || !isReady(boostCard)) return;
    void boostCard(place.appendChild(h(html`<div></div>`)), 'bot', id, profile.user);
  };
  /** What hasn't changed stays, with its place and what plays there. */
  const drawRest = () => {
    const { hidden, photos, videos, stats } = profile.user;
    const shown = isOpen(profile.user) ? JSON.stringify([hidden, photos, videos, stats]) : '';
    if (shown === (parts?.shown ?? '')) return;
    parts?.life.abort();
    const life = new AbortController();
    if (shown)
      parts = { shown, life, tabs: drawParts(profile, part('parts'), parts?.tabs.current, AbortSignal.any([signal, life.signal])) };
    else {
      parts = undefined;
      part('parts').replaceChildren();
    }
  };

  const loading = remote(box, {
    load: () => api.get<UserProfile>(`/api/users/${id}`, { signal }),
    draw(user) {
      if (!part('top')) {
        parts = undefined;
        fill(box, html`<div class="p-top"></div><div class="p-parts"></div>`);
      }
      profile.user = user;
      drawTop();
      drawRest();
      drawVotes();
      void drawMusicCard();
      named?.(user);
    },
    waits,
    signal,
  });
  const profile: Profile = {
    id,
    own,
    user: undefined as unknown as UserProfile,
    signal,
    reload: loading.reload,
    show(name) {
      if (!parts) return;
      if (parts.tabs.current !== name) parts.tabs.show(name);
      part('parts').scrollIntoView({ block: 'start', behavior: glide() });
    },
  };
  box.addEventListener('click', ({ target }) => void tapText(target as Element), { signal });
  bus.on('minute', drawTop, { signal });
  bus.on('presence', (user) => user === id && drawTop(), { signal });
  return profile;
}

/** Changes of these kinds may be about anybody. */
const CHANGES = ['friends:changed', 'contacts:changed', 'blocks'] satisfies (keyof Events)[];

export function openUser(id: number): void {
  const { el, signal } = page({
    cls: 'person',
    transparentHead: true,
    actions: html`<button type="button" class="icon-btn" data-act="more" aria-label="Ещё">${icon('more')}</button>`,
    body: html`<div class="page-body"></div>`,
  });
  const body = $('.page-body', el)!;
  const profile = showProfile(body, id, false, signal, ({ name }) => {
    el.ariaLabel = name;
    $('.page-head > .title', el)!.textContent = name;
  });
  const acts = actsOf(profile);
  // Before anything is known there is nothing to do.
  onActs(el, { ...acts, more: (button, event) => profile.user && acts.more(button, event) }, { signal });
  for (const change of CHANGES) bus.on(change, () => void profile.reload(), { signal });
  body.addEventListener('scroll', () => $('.page-head', el)!.classList.toggle('solid', body.scrollTop > 170), { signal, passive: true });
}

/** The user's own profile, which stays as long as the application does. */
export function drawTab(tab: HTMLElement): void {
  const box = tab.appendChild(h(html`<div class="p-tab"></div>`));
  const profile = showProfile(box, state.me!.id, true, new AbortController().signal);
  onActs(box, actsOf(profile));
  const reload = () => {
    if (tab.classList.contains('active')) void profile.reload();
  };
  for (const change of ['me:changed', 'friends:changed', 'tab:show'] as const) bus.on(change, reload);
}
