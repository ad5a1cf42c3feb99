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

/** The tabs in their order. The bar shows only registered ones. */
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

/** Registers the screen of a tab. `render` is called when the tab is first shown. */
export function registerTab(id: TabId, render: (container: HTMLElement) => unknown): void {
  renderers.set(id, render);
  drawBar();
  if (id === current) draw(id);
}

let ahead: Promise<unknown> | undefined;

/** Loads modules in advance, one after another, soon after the start. So the first tap on a tab only has to draw it. */
export function loadAhead(load: () => Promise<unknown>): void {
  bus.on('start:online', () => {
    if (saverActive()) return;
    ahead ??= new Promise<void>((go) => after(3000, go));
    // If a module fails to load, a tap on its tab tries again.
    ahead = ahead.then(load).catch(ignore);
  });
}

export const hasTab = (id: TabId): boolean => renderers.has(id);

function draw(id: TabId): void {
  const element = container(id);
  const render = renderers.get(id);
  if (!element?.classList.contains('active') || !render || rendered.has(id)) return;
  rendered.add(id);
  // If a tab fails to load, the next visit tries again, and so do "Повторить" and the next connection.
  Promise.resolve(render(element)).catch((error) => {
    rendered.delete(id);
    fill(element, fault(error));
  });
}

/** Aborts with the next change of tabs. */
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
  // An open side panel covers the list, so the tap only closes it.
  if (closeSide()) return;
  container(id)?.scrollTo({ top: 0, behavior: smoothly() });
  bus.emit('tab:reselect', id);
}

/** The badges in words, for screen readers. */
const counts: Record<string, (count: number) => string> = {
  chats: (count) => plural(count, 'непрочитанное сообщение', 'непрочитанных сообщения', 'непрочитанных сообщений'),
  friends: (count) => plural(count, 'заявка', 'заявки', 'заявок'),
};

const badgeText = (count: number): string => (count > 99 ? '99+' : String(count));

/** Shows a number on a tab's button, or nothing for 0. */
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
  // A bar with one button is hidden.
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
  // The mark's place is computed, not measured: a layout would delay the tab on slow phones.
  const pill = $('.nav-pill');
  pill?.style.setProperty('--tabs', String(buttons.length));
  pill?.style.setProperty('--tab', String(buttons.findIndex(({ dataset }) => dataset.tab === current)));
}

/** Sets `--bar` to the width of scroll bars, or 0 where they lie over the content. */
function measureBar(): void {
  const list = h(html`<div style="position:absolute;width:50px;overflow-y:scroll"></div>`);
  document.body.append(list);
  document.documentElement.style.setProperty('--bar', `${list.offsetWidth - list.clientWidth}px`);
  list.remove();
}

window.addEventListener('resize', measureBar);

/** Builds the frame of all screens. What is in the root already, such as a closing sign-in, stays on top. */
export function buildShell(root: HTMLElement): void {
  rendered.clear();
  root.prepend(
    // The bar comes first, since some lists never end and Tab would never get behind them.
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
  // The first tab has no list column, so the resizer can wait.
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
