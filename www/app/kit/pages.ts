import { latest } from '#core/async';
import { bus } from '#core/bus';
import { gateSteps, onBackGesture } from './backgesture';
import { $, discard, fill, Html, h, html } from './html';
import { icon } from './icons';
import { appRoot, askedPanels, leavePanels, moveOut, overlayStack, panelsAsked, reveal } from './overlays';
import { pull } from './pull';
import { pageCame } from './resting';
import { scale } from './scale';
import { closeSide, isDesk, turnSide, wayBack } from './side';
import { nameWindow } from './windowtitle';

export { closeSide, isDesk, openSide, type SidePanel } from './side';

declare global {
  interface HTMLElement {
    /** Called before a back step closes this page or leaves this tab. Returns true when it has used up the step. */
    __onBack?: () => boolean;
  }
}

export interface PageEntry {
  readonly el: HTMLElement;
  /** Fires when the page closes. Pass it to everything that the page starts. */
  readonly signal: AbortSignal;
  readonly closed: boolean;
  /** Closes the page, without animation when `instant`. */
  close(instant?: boolean): void;
}

export interface PushOptions {
  onClose?(): void;
  /** Asked before the user leaves the page: null when nothing would be lost, else whether they agree to lose it. */
  mayLeave?(): Promise<boolean> | null;
  /** Called with false when another page covers this one, and with true when it is on top again. */
  onTop?(top: boolean): void;
  /** On wide windows: whether the page replaces the open ones. By default it does if the user has just chosen something in the list. */
  replace?: boolean;
  /** Covers the list on wide windows, too. */
  overList?: boolean;
  /** The page closes when this chat is removed. */
  chat?: number;
}

export interface PageOptions extends PushOptions {
  /** Strings are escaped. */
  title?: string | Html;
  /** Replaces the title. */
  head?: string | Html;
  body?: string | Html | HTMLElement;
  /** Additional classes. */
  cls?: string;
  /** The head floats over the content. */
  transparentHead?: boolean;
  /** The end of the head, usually icon buttons. */
  actions?: string | Html;
}

/** The open pages, topmost last. */
export const stack: PageEntry[] = [];

const turns = new WeakMap<PageEntry, (top: boolean) => void>();
const guards = new WeakMap<PageEntry, () => Promise<boolean> | null>();

/** Runs a step that closes these pages, after the user has agreed to lose unsaved work in them. If they refuse, `stay` runs. */
function leave(pages: readonly PageEntry[], step: () => void, stay?: () => void): void {
  for (const [i, page] of [...pages.entries()].reverse()) {
    const answer = guards.get(page)?.();
    if (answer) return void answer.then((agreed) => (agreed ? leave(pages.slice(0, i), step, stay) : stay?.()));
  }
  step();
}

/** Closes a page by its back arrow or a swipe, and drops what still loads there. */
function goBack(entry: PageEntry): void {
  dropWanted();
  leave([entry], () => entry.close());
}

/** When the user last pressed something in the list column; 0 if the last press was elsewhere. */
let listPress = 0;
/** Whether that was something about the open conversation, marked by `data-about-chat`. Its page then opens on top of the conversation. */
let aboutChat = false;
const fromList = (): boolean => Date.now() - listPress < 4000;
const notePress = (event: Event): void => {
  if (event instanceof KeyboardEvent && event.key !== 'Enter') return;
  const at = event.target instanceof Element ? event.target : null;
  listPress = at?.closest('.tabs') ? Date.now() : 0;
  aboutChat = !!at?.closest('[data-about-chat]');
};
for (const type of ['pointerdown', 'keydown', 'click']) document.addEventListener(type, notePress, { capture: true, passive: true });

/** Tabs without a list column: pages cover them. */
const WIDE_TABS = /^(?:feed|friends|profile)$/;

/** Makes covered layers inert. On wide windows, the list beside a page stays usable. */
function arrange(): void {
  const covered = stack.length > 0;
  appRoot().classList.toggle('has-page', covered);
  const top = stack.at(-1);
  for (const entry of stack) entry.el.inert = entry !== top;
  const beside = !top || (isDesk() && !top.el.matches('.over-list') && !WIDE_TABS.test(document.documentElement.dataset.tab ?? ''));
  $('.tabs')?.toggleAttribute('inert', !beside);
  turnSide(beside);
  $('.navbar')?.toggleAttribute('inert', covered && !isDesk());
  $('.navbar')?.classList.toggle('hide', covered);
  // The label of a new page is set after this.
  queueMicrotask(nameWindow);
}
window.addEventListener('resize', arrange);

const layerBelow = (entry: PageEntry): HTMLElement | null => stack[stack.indexOf(entry) - 1]?.el ?? $('.tabs');

function endDrag(layer: HTMLElement | null | undefined): void {
  layer?.classList.remove('dragging');
  layer?.style.removeProperty('transform');
  layer?.style.removeProperty('--dim');
}

function uncover(): void {
  const top = stack.at(-1)?.el ?? $('.tabs');
  top?.classList.remove('covered');
  endDrag(top);
}

/** Lets a swipe from the left edge close the page. */
function swipeBack(entry: PageEntry): void {
  pull(entry.el, {
    axis: 'x',
    mayStart: (x) => x <= 28,
    follow(distance) {
      const below = layerBelow(entry);
      const done = distance / innerWidth;
      for (const layer of [entry.el, below]) layer?.classList.add('dragging');
      entry.el.style.transform = `translateX(${distance / scale()}px)`;
      below?.style.setProperty('transform', `translateX(${22 * (done - 1)}%)`);
      below?.style.setProperty('--dim', String(0.35 * (1 - done)));
    },
    release(distance) {
      endDrag(entry.el);
      endDrag(layerBelow(entry));
      if (distance > 0.33 * innerWidth) goBack(entry);
    },
    signal: entry.signal,
  });
}

/** Opens a prepared page. Its first element with `data-back` closes it. */
export function push(el: HTMLElement, { onClose, onTop, mayLeave, replace, overList, chat }: PushOptions = {}): PageEntry {
  // What was on its way is here.
  takeBack();
  const asked = leavePanels();
  const replaces = stack.length > 0 && (replace ?? fromList());
  // Beside the list, pages appear without fading: between two that fade, the background would flash.
  if (isDesk() && (replaces || !stack.length)) el.classList.add('show');
  const staysOn = aboutChat && !replace && stack[0]?.el.matches('.chat-page');
  const before = isDesk() && replaces ? stack.slice(staysOn ? 1 : 0) : [];
  // If a page or sheet that has to close asks the user first, the new page waits on top of it, and closes if the user stays.
  const stay = () => entry.close();
  const goOn = () => leave(before, () => before.length && closeAtOnce(before), stay);
  if (asked) void asked.then((left) => (left ? goOn() : stay()));
  else goOn();
  listPress = 0;
  // Otherwise a page opened from one that covers the list would lie beneath it.
  el.classList.toggle('over-list', !!overList || !!stack.at(-1)?.el.matches('.over-list'));
  const life = new AbortController();
  const { signal } = life;
  const giveFocus = wayBack(document.activeElement, signal);
  const entry: PageEntry = {
    el,
    signal,
    get closed() {
      return signal.aborted;
    },
    close(instant = false) {
      if (signal.aborted) return;
      const wasTop = stack.at(-1) === entry;
      const at = stack.indexOf(entry);
      if (at >= 0) stack.splice(at, 1);
      const focused = el.contains(document.activeElement);
      if (instant) discard(el);
      else moveOut(el, 420);
      if (wasTop) uncover();
      arrange();
      if (focused) giveFocus();
      life.abort();
      onClose?.();
      const top = stack.at(-1);
      if (wasTop && top) turns.get(top)?.(true);
    },
  };
  if (chat !== undefined) bus.on('chat_removed', (gone) => gone === chat && entry.close(), { signal });
  if (onTop) turns.set(entry, onTop);
  if (mayLeave) guards.set(entry, mayLeave);

  const below = stack.at(-1);
  stack.push(entry);
  appRoot().append(el);
  arrange();
  // The focused element may be covered by now. A keyboard user who came from the list would have to pass all its other rows first.
  if (document.activeElement?.matches('[inert] *, .tabs button:focus-visible')) {
    el.tabIndex = -1;
    el.focus({ preventScroll: true });
  }
  if (below) turns.get(below)?.(false);
  reveal([el], signal, () => layerBelow(entry)?.classList.add('covered'));
  el.addEventListener('click', (event) => {
    const back = $('[data-back]', el);
    if (back?.contains(event.target as Node)) goBack(entry);
  });
  pageCame(el);
  swipeBack(entry);
  onBackGesture(handleBack, signal);
  return entry;
}

/** Opens a page with a title and a back arrow. */
export function page({ title = '', head, body = '', cls = '', transparentHead, actions, ...options }: PageOptions = {}): PageEntry {
  const el = h(html`
    <section class="page ${cls}">
      <header class="${transparentHead ? 'page-head clear' : 'page-head'}">
        <button class="icon-btn" data-back aria-label="Назад">${icon('back')}</button>
        ${head ?? (title ? html`<h1 class="title">${title}</h1>` : html`<div class="title"></div>`)}${actions}
      </header>
    </section>`);
  if (typeof title === 'string') el.ariaLabel = title || null;
  if (body instanceof HTMLElement) el.append(body);
  else {
    const rest = h(html`<div></div>`);
    fill(rest, body instanceof Html ? body : html`${body}`);
    el.append(...rest.childNodes);
  }
  return push(el, options);
}

const begin = latest();

/**
 * For screens that open only after an answer: the returned function tells whether the user still wants them, and hasn't opened or asked for
 * something else since.
 */
export function stillWanted(): () => boolean {
  const current = begin();
  const before = new Set<unknown>([...stack, ...askedPanels]);
  const inList = fromList();
  return () => {
    const wanted = current() && [...stack, ...askedPanels].every((open) => before.has(open));
    // The screen counts as chosen in the list, however long the answer took.
    if (wanted && inList) listPress = Date.now();
    return wanted;
  };
}

/** Call this when the user goes elsewhere: screens that still load don't open any more. */
export const dropWanted = (): void => void begin();

/** Cancels the screen that the last tap asked for, if it still loads. */
let takeBack = (): boolean => false;

/**
 * Notes that a screen is loading, until the returned function is called or something opens. A back step then only cancels that screen, and
 * the present one stays.
 */
export function comes(): () => void {
  takeBack();
  const life = new AbortController();
  const { signal } = life;
  const before = panelsAsked;
  const overlay = overlayStack.at(-1);
  onBackGesture(handleBack, signal);
  takeBack = () => {
    const loads = !signal.aborted && overlayStack.at(-1) === overlay && panelsAsked === before;
    life.abort();
    return loads;
  };
  return () => life.abort();
}

/** Closes pages without animation. `onTop` isn't called for the pages beneath, which may close as well. */
function closeAtOnce(pages: readonly PageEntry[]): void {
  stack.splice(0, stack.length, ...stack.filter((entry) => !pages.includes(entry)));
  for (const entry of pages.toReversed()) entry.close(true);
  uncover();
  arrange();
}

/** Closes all pages, then runs `then`, unless the user stays because of unsaved work. */
export function closeAllPages(then?: () => void): void {
  const pages = [...stack];
  leave(pages, () => {
    closeAtOnce(pages);
    then?.();
  });
}

/** The back step when nothing is open. The shell sets it, since it knows the tabs. */
let leaveTab = (): boolean => false;
export const onLastBack = (step: () => boolean): void => {
  leaveTab = step;
};

/** One step back. Returns false when there is nothing to close. */
export function handleBack(): boolean {
  dropWanted();
  const gate = gateSteps.at(-1);
  if (gate) {
    gate();
    return true;
  }
  if (takeBack()) return true;
  if ($('.viewer:not([inert])')) {
    bus.emit('viewer:close');
    return true;
  }
  const overlay = overlayStack.at(-1);
  if (overlay) {
    overlay();
    return true;
  }
  const top = stack.at(-1);
  if (top) {
    if (!top.el.__onBack?.()) leave([top], () => top.close());
    return true;
  }
  return closeSide() || leaveTab();
}

window.quorvexBack = handleBack;
