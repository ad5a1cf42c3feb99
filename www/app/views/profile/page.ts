import { bus } from '#core/bus';
import type { Events } from '#core/events';
import { state } from '#core/state';
import { onActs } from '#kit/actions';
import { $, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page, stack } from '#kit/pages';
import { actsOf } from './acts';
import { showProfile } from './show';

/** Events that may concern any person, so that the open profile has to be loaded again. */
const CHANGES = ['friends:changed', 'contacts:changed', 'blocks', 'resync'] satisfies (keyof Events)[];

/** Scrolled further than so many pixels, the page's head is no longer over the cover and gets a background. */
const COVER = 170;

export function openUser(id: number): void {
  // A person's posts link to the profile on which they stand.
  if (stack.at(-1)?.el.dataset.user === String(id)) return;
  const { el, signal } = page({
    cls: 'person',
    transparentHead: true,
    actions: html`<button type="button" class="icon-btn" data-act="more" aria-label="Ещё" hidden>${icon('more')}</button>`,
    body: html`<div class="page-body"></div>`,
  });
  el.dataset.user = String(id);
  const body = $('.page-body', el)!;
  const profile = showProfile(body, id, false, signal, ({ name }) => {
    el.ariaLabel = name;
    $('.page-head > .title', el)!.textContent = name;
    $('[data-act="more"]', el)!.hidden = false;
  });
  onActs($('.page-head', el)!, actsOf(profile));
  for (const change of CHANGES) bus.on(change, () => void profile.reload(), { signal });
  // The service also sends this frame when a person has changed their name or picture, closed their profile or blocked the user.
  bus.on('presence', (user) => user === id && void profile.reload(), { signal });
  body.addEventListener('scroll', () => $('.page-head', el)!.classList.toggle('solid', body.scrollTop > COVER), { signal, passive: true });
}

/** The user's own profile. It exists as long as the application. */
export function drawTab(tab: HTMLElement): void {
  const box = tab.appendChild(h(html`<div class="p-tab"></div>`));
  const profile = showProfile(box, state.me!.id, true, new AbortController().signal);
  const reload = () => {
    if (tab.classList.contains('active')) void profile.reload();
  };
  for (const change of ['me:changed', 'friends:changed', 'post:gone', 'tab:show'] as const) bus.on(change, reload);
}
