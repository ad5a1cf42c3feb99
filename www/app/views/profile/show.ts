import type { UserMusic, UserProfile } from '#common/types';
import { musicCard, musicOf } from '#components/musiccard';
import { tapText } from '#components/textacts';
import { userProfile } from '#core/answers-more';
import { api } from '#core/api';
import { sleep } from '#core/async';
import { bus } from '#core/bus';
import { userStatus } from '#core/people/presence';
import { onActs } from '#kit/actions';
import { $, fill, type Html, h, html } from '#kit/html';
import { smoothly } from '#kit/motion';
import { redraw } from '#kit/redraw';
import { remote } from '#kit/remote';
import { skeletonList } from '#kit/states';
import { boostCard } from '#screens';
import { actsOf } from './acts';
import { cells } from './cells';
import { identity, refused } from './identity';
import { closedNotice, mutualFriends, numbers } from './numbers';
import { drawParts, type Parts } from './parts';
import type { PartName, Profile } from './profile';
import './profile.css';

const waits = html`<div class="p-cover"></div><div class="p-waits">${skeletonList(3)}</div>`;

/** Whether the profile has any tabs. People who have blocked each other see nothing of each other. */
const isOpen = ({ blocked_me, i_blocked, closed, is_bot }: UserProfile): boolean => !blocked_me && !i_blocked && !closed && !is_bot;

/** `.p-place` elements are filled by other families and stay through redraws. */
const top = (profile: Profile): Html => {
  const { user } = profile;
  if (user.blocked_me) return refused(profile);
  return html`
    ${identity(profile)}${cells(profile)}
    <div class="p-place" data-id="votes" data-keep></div><div class="p-place" data-id="music" data-keep></div>
    ${user.closed && closedNotice(user)}${isOpen(user) && numbers(user)}${mutualFriends(user)}`;
};

/** The tabs below the head. They stay when the profile is loaded again, so that the scroll position and playing media aren't lost. */
function keepParts(profile: Profile, area: HTMLElement) {
  let shown = '';
  let life = new AbortController();
  let parts: Parts | undefined;

  area.addEventListener('click', ({ target }) => {
    const pressed = (target as Element).closest('[role="tablist"]');
    if (!pressed) return;
    const { top } = area.getBoundingClientRect();
    // The previous tab may have been scrolled far down: the new one begins at its top.
    if (pressed.getBoundingClientRect().top > top + 1) area.scrollIntoView();
    // Otherwise the new tab would begin below the window's edge.
    else if (top > innerHeight / 2) area.scrollIntoView({ behavior: smoothly() });
  });
  return {
    draw() {
      const wanted = isOpen(profile.user) ? JSON.stringify(profile.user.hidden ?? {}) : '';
      if (wanted === shown) return parts?.update();
      shown = wanted;
      life.abort();
      life = new AbortController();
      area.replaceChildren();
      parts = wanted ? drawParts(profile, area, parts?.current, AbortSignal.any([profile.signal, life.signal])) : undefined;
    },
    show(name: PartName) {
      if (parts && parts.current !== name) parts.show(name);
      area.scrollIntoView({ behavior: smoothly() });
    },
  };
}

/** Draws a profile in an element and keeps it up to date. */
export function showProfile(
  box: HTMLElement,
  id: number,
  own: boolean,
  signal: AbortSignal,
  onLoad?: (user: UserProfile) => void,
): Profile {
  /** Undefined until the profile has loaded. */
  let frame: { top: HTMLElement; parts: ReturnType<typeof keepParts> } | undefined;
  let listening = new AbortController();
  /** Requested together with the profile: arriving later, the card would push the posts down. */
  let music: Promise<UserMusic | null> | undefined;

  const place = (name: string) => frame && $(`[data-id="${name}"]`, frame.top);
  const drawTop = () => {
    if (frame) redraw(frame.top, top({ ...profile, user: userStatus(profile.user) }));
  };
  const drawMusic = async () => {
    listening.abort();
    const { signal: life } = (listening = new AbortController());
    const hears = isOpen(profile.user) && (own || !profile.user.hidden?.music);
    const all = AbortSignal.any([signal, life]);
    const card = hears && musicCard(profile.user, await (music ?? musicOf(id, all)), all);
    music = undefined;
    const area = place('music');
    if (life.aborted || !area) return;
    // A reload may replace the card while the keyboard focus is in it: the focus goes to the same button of the new one.
    const { act } = area.contains(document.activeElement) ? (document.activeElement as HTMLElement).dataset : {};
    area.replaceChildren(...(card ? [card] : []));
    if (act) $(`[data-act="${act}"]`, area)?.focus({ preventScroll: true });
  };
  const drawVotes = () => {
    const votes = place('votes');
    if (profile.user.is_bot && votes && !votes.firstChild) void boostCard(votes.appendChild(h(html`<div></div>`)), 'bot', id, profile.user);
  };

  const loading = remote(box, {
    async load() {
      const answer = api.get(`/api/users/${id}`, { as: userProfile, signal });
      music = frame ? undefined : musicOf(id, signal);
      const user = await answer;
      await Promise.race([music, sleep(300)]);
      return user;
    },
    draw(user) {
      profile.user = user;
      if (!frame?.top.isConnected) {
        fill(box, html`<div class="p-top"></div><div class="p-parts"></div>`);
        const [above, below] = box.children as unknown as HTMLElement[];
        onActs(above, actsOf(profile));
        frame = { top: above, parts: keepParts(profile, below) };
      }
      drawTop();
      frame.parts.draw();
      drawVotes();
      void drawMusic();
      onLoad?.(user);
    },
    waits,
    signal,
  });
  const profile: Profile = { id, own, signal, user: { id, name: '' }, reload: loading.reload, show: (name) => frame?.parts.show(name) };
  box.addEventListener('click', ({ target }) => void tapText(target as Element), { signal });
  bus.on('minute', drawTop, { signal });
  bus.on('presence', (user) => user === id && drawTop(), { signal });
  return profile;
}
