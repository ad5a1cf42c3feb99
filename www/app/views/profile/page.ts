import { bus } from '#core/bus';
import type { Events } from '#core/events';
import { state } from '#core/state';
import { onActs } from '#kit/actions';
import { $, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page, stack } from '#kit/pages';
import { actsOf } from './acts';
import { showProfile } from './show';

/** Changes of these kinds may be about anybody, and so may what nobody told without a connection. */
const CHANGES = ['friends:changed', 'contacts:changed', 'blocks', 'resync'] satisfies (keyof Events)[];

/** Scrolled this far, the cover is gone, and the head needs a ground of its own. */
const COVER = 170;

export function openUser(id: number): void {
  // Their own posts lead here too.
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
  // This event also comes when they have changed their name or picture, closed their profile or blocked the user.
  bus.on('presence', (user) => user === id && void profile.reload(), { signal });
  body.addEventListener('scroll', () => $('.page-head', el)!.classList.toggle('solid', body.scrollTop > COVER), { signal, passive: true });
}

/** The user's own profile, which stays as long as the application does. */
export function drawTab(tab: HTMLElement): void {
  const box = tab.appendChild(h(html`<div class="p-tab"></div>`));
  const profile = showProfile(box, state.me!.id, true, new AbortController().signal);
  const reload = () => {
    if (tab.classList.contains('active')) void profile.reload();
  };
  for (const change of ['me:changed', 'friends:changed', 'post:gone', 'tab:show'] as const) bus.on(change, reload);
}
