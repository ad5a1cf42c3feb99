import { plural } from '#common/format';
import { after, ignore } from '#core/async';
import { bus } from '#core/bus';
import { untilLoaded } from '#core/net/untilanswered';
import { saverActive } from '#core/settings';
import { onActs } from './actions';
import { onBackGesture } from './backgesture';
import { connectionPill } from './connection';
import { $, $$, fill, h, html } from './html';
import { logoSvg } from './logo';
import { smoothly } from './motion';
import { navIcon } from './navicons';
import { liveRegion } from './overlays';
import { closeAllPages, closeSide, dropWanted, handleBack, isDesk, onLastBack } from './pages';
import { fault } from './states';
import { haptic } from './touch';
import { nameWindow } from './windowtitle';

export { showOffline } from './connection';

/** The tabs in their order. The bar shows those whose screen exists. */
export const TABS = [
  { id: 'feed', label: 'Главная', icon: 'home' },
  { id: 'chats', label: 'Чаты', icon: 'chat' },
  { id: 'friends', label: 'Друзья', icon: 'users' },
  { id: 'profile', label: 'Профиль', icon: 'user' },
  { id: 'settings', label: 'Настройки', icon: 'settings' },
] as const;

export type TabId = (typeof TABS)[number]['id'];

const renderers = new Map<TabId, (container: HTMLElement) => unknown>();
const rendered = new Set<TabId>();
const badges = new Map<string, number>();
let current: TabId = 'chats';

const container = (id: TabId): HTMLElement | null => $(`#tab-${id}`);

/** Gives a tab its screen; the function fills the container, once, when the tab is first shown. */
export function registerTab(id: TabId, render: (container: HTMLElement) => unknown): void {
  renderers.set(id, render);
  drawBar();
  if (id === current) draw(id);
}

let ahead: Promise<unknown> | undefined;

/** Soon after the start one part after the other loads by itself, so that the first tap on its tab only has to draw it. */
export function loadAhead(load: () => Promise<unknown>): void {
  bus.on('start:online', () => {
    if (saverActive()) return;
    ahead ??= new Promise<void>((go) => after(3000, go));
    // A part that didn't load is asked for again by a tap on its tab.
    ahead = ahead.then(load).catch(ignore);
  });
}

export const hasTab = (id: TabId): boolean => renderers.has(id);

function draw(id: TabId): void {
  const element = container(id);
  const render = renderers.get(id);
  if (!element?.classList.contains('active') || !render || rendered.has(id)) return;
  rendered.add(id);
  // A tab that didn't load is asked for again by its button, the next time it is shown, or with the next connection.
  Promise.resolve(render(element)).catch((error) => {
    rendered.delete(id);
    fill(element, fault(error));
  });
}

/** Lasts until the next change of the tab. */
let elsewhere = new AbortController();

export function switchTab(id: TabId): void {
  if (id !== current && isDesk()) closeAllPages(() => show(id));
  else show(id);
}

function show(id: TabId): void {
  if (id !== current) closeSide(true);
  current = id;
  elsewhere.abort();
  elsewhere = new AbortController();
  if (id !== 'chats') onBackGesture(handleBack, elsewhere.signal);
  document.documentElement.dataset.tab = id;
  for (const tab of TABS) container(tab.id)?.classList.toggle('active', tab.id === id);
  markButton();
  nameWindow();
  draw(id);
  bus.emit('tab:show', id);
}

function press(id: TabId): void {
  dropWanted();
  if (id !== current) {
    haptic(8);
    return switchTab(id);
  }
  // A side panel covers the list: a tap on the tab closes that first.
  if (closeSide()) return;
  container(id)?.scrollTo({ top: 0, behavior: smoothly() });
  bus.emit('tab:reselect', id);
}

/** What the badges count. */
const counts: Record<string, (count: number) => string> = {
  chats: (count) => plural(count, 'непрочитанное сообщение', 'непрочитанных сообщения', 'непрочитанных сообщений'),
  friends: (count) => plural(count, 'заявка', 'заявки', 'заявок'),
};

const badgeText = (count: number): string => (count > 99 ? '99+' : String(count));

/** Shows a count on a tab's button, nothing for 0. */
function setNavBadge(id: string, count = 0): void {
  badges.set(id, count);
  const button = $(`.navbar > [data-tab="${id}"]`);
  if (!button) return;
  $('.badge', button)?.remove();
  button.ariaLabel = count ? `${button.title}, ${counts[id]?.(count) ?? count}` : null;
  if (count) button.append(h(html`<span class="badge">${badgeText(count)}</span>`));
}

function drawBar(): void {
  const bar = $('.navbar');
  if (!bar) return;
  const shown = TABS.filter(({ id }) => renderers.has(id));
  for (const button of $$('button', bar)) button.remove();
  for (const { id, label, icon } of shown) {
    bar.append(
      h(html`
        <button data-tab="${id}" title="${label}">
          <span class="nav-ic">${navIcon(icon)}${navIcon(`${icon}Fill`)}</span><span>${label}</span>
        </button>`),
    );
    setNavBadge(id, badges.get(id));
  }
  // A single button would lead nowhere.
  document.documentElement.classList.toggle('one-tab', shown.length < 2);
  markButton();
}

function markButton(): void {
  const buttons = $$('.navbar > button');
  for (const button of buttons) {
    const active = button.dataset.tab === current;
    button.classList.toggle('active', active);
    button.ariaCurrent = active ? 'page' : null;
  }
  // The mark behind the button finds its place without being measured: on a slow phone that would hold up the tab.
  const pill = $('.nav-pill');
  pill?.style.setProperty('--tabs', String(buttons.length));
  pill?.style.setProperty('--tab', String(buttons.findIndex(({ dataset }) => dataset.tab === current)));
}

/** Tells the style sheets how wide the bar beside a list is: nothing where it lies over the list. */
function measureBar(): void {
  const list = h(html`<div style="position:absolute;width:50px;overflow-y:scroll"></div>`);
  document.body.append(list);
  document.documentElement.style.setProperty('--bar', `${list.offsetWidth - list.clientWidth}px`);
  list.remove();
}

window.addEventListener('resize', measureBar);

/** Builds the frame in which every screen lives. What already stands in the root, a sign-in on its way out, stays on top. */
export function buildShell(root: HTMLElement): void {
  rendered.clear();
  root.prepend(
    // The bar comes before the lists in the page: some have no end, and the Tab key would never reach it.
    h(
      html`<nav class="navbar" aria-label="Разделы"><span class="logo" title="Vantiro">${logoSvg(42)}</span><span class="nav-pill"></span></nav>`,
    ),
    h(
      html`<main class="tabs">${TABS.map(({ id, label }) => html`<div class="tab" id="tab-${id}" role="region" aria-label="${label}"></div>`)}</main>`,
    ),
    h(html`
      <section class="desk-empty" aria-label="Ничего не открыто">
        ${logoSvg(96)}<h2>Vantiro</h2><p>Выберите чат слева, чтобы начать общение</p>
        <p><kbd>Ctrl</kbd> + <kbd>K</kbd> поиск&emsp;<kbd>Esc</kbd> закрыть чат</p>
        <p>Выберите раздел слева</p>
      </section>`),
    connectionPill(),
  );
  liveRegion();
  // The first tab has no column whose width it could change.
  after(1000, () => void untilLoaded(() => import('./resizer')).then(({ sideResizer }) => root.append(sideResizer())));
  onActs($('.tabs', root)!, { again: (button) => draw(button.closest('.tab')!.id.replace('tab-', '') as TabId) });
  $('.navbar', root)!.onclick = (event) => {
    const button = (event.target as Element).closest<HTMLElement>('[data-tab]');
    if (button) press(button.dataset.tab as TabId);
  };
  container(current)?.classList.add('active');
  drawBar();
  measureBar();
}

bus.on('nav:badge', ({ tab, count }) => setNavBadge(tab, count));

onLastBack(() => {
  if (container(current)?.__onBack?.()) return true;
  if (current === 'chats') return false;
  switchTab('chats');
  return true;
});
