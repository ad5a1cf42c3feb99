import { latest } from '#core/async';
import { bus } from '#core/bus';
import { gateSteps, onBackGesture } from './backgesture';
import { $, discard, fill, Html, h, html } from './html';
import { icon } from './icons';
import { appRoot, askedPanels, leavePanels, moveOut, overlayStack, reveal, sparePress } from './overlays';
import { pull } from './pull';
import { scale } from './scale';
import { closeSide, isDesk, turnSide, wayBack } from './side';
import { nameWindow } from './windowtitle';

export { closeSide, isDesk, openSide, type SidePanel } from './side';

declare global {
  interface HTMLElement {
    /** Asked before a back step closes the page of this element, or leaves the tab; true when the step is used up. */
    __onBack?: () => boolean;
  }
}

export interface PageEntry {
  readonly el: HTMLElement;
  /** Fires when the page closes: everything that it starts takes it. */
  readonly signal: AbortSignal;
  readonly closed: boolean;
  /** Closes the page, without its movement when `instant`. */
  close(instant?: boolean): void;
}

export interface PushOptions {
  onClose?(): void;
  /** Asked before the user leaves the page in any way: null lets them go, else the answer tells whether they give up their work. */
  mayLeave?(): Promise<boolean> | null;
  /** Called with false when another page comes over this one, with true when this one is on top again. */
  onTop?(top: boolean): void;
  /** Wide windows: whether the open pages give way. When not given, they do if the user has just chosen something in the list. */
  replace?: boolean;
  /** It covers the list on wide windows as well. */
  overList?: boolean;
  /** The chat that it is about: when that is gone, it closes. */
  chat?: number;
}

export interface PageOptions extends PushOptions {
  /** Text is escaped. */
  title?: string | Html;
  /** Takes the place of the title. */
  head?: string | Html;
  body?: string | Html | HTMLElement;
  /** More classes of the page. */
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

/** Takes a step that closes these pages: at once, or when the user has agreed to give up unsaved work in them. */
function leave(pages: readonly PageEntry[], step: () => void, stay?: () => void): void {
  for (const [i, page] of [...pages.entries()].reverse()) {
    const answer = guards.get(page)?.();
    if (answer) return void answer.then((agreed) => (agreed ? leave(pages.slice(0, i), step, stay) : stay?.()));
  }
  step();
}

/** The user leaves a page by its arrow or with a finger. What still loads there isn't wanted any more. */
function goBack(entry: PageEntry): void {
  dropWanted();
  leave([entry], () => entry.close());
}

/** When the user last pressed something in the list column, 0 when the last press was elsewhere. */
let listPress = 0;
/** It was something about the open conversation: what it opens lies upon that. `data-about-chat` marks such parts of the list column. */
let aboutChat = false;
const fromList = (): boolean => Date.now() - listPress < 4000;
const notePress = (event: Event): void => {
  if (event instanceof KeyboardEvent && event.key !== 'Enter') return;
  const at = event.target instanceof Element ? event.target : null;
  listPress = at?.closest('.tabs') ? Date.now() : 0;
  aboutChat = !!at?.closest('[data-about-chat]');
};
for (const type of ['pointerdown', 'keydown', 'click']) document.addEventListener(type, notePress, { capture: true, passive: true });

/** These tabs have the whole width, and a page lies on them as on a phone. */
const WIDE_TABS = /^(?:feed|friends|profile)$/;

/** What lies beneath another layer takes no focus; beside a page, on wide windows, the list stays in use. */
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
  // A new page has its name in a moment.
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

/** A finger that starts at the left edge pushes the page aside; far enough, and it closes. */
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

/** Puts a prepared page on the stack. Its first element with `data-back` closes it. */
export function push(el: HTMLElement, { onClose, onTop, mayLeave, replace, overList, chat }: PushOptions = {}): PageEntry {
  const asked = leavePanels();
  const replaces = stack.length > 0 && (replace ?? fromList());
  // Beside the list a page is there at once: between two that fade, the empty ground would flash.
  if (isDesk() && (replaces || !stack.length)) el.classList.add('show');
  const staysOn = aboutChat && !replace && stack[0]?.el.matches('.chat-page');
  const before = isDesk() && replaces ? stack.slice(staysOn ? 1 : 0) : [];
  // If a page that is to close asks first, or a sheet, the new one stands above it until the answer, and closes if the user stays.
  const stay = () => entry.close();
  const goOn = () => leave(before, () => before.length && closeAtOnce(before), stay);
  if (asked) void asked.then((left) => (left ? goOn() : stay()));
  else goOn();
  listPress = 0;
  // A page opened from one that covers the list would otherwise lie beneath it.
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
  // What has the focus may lie beneath now, out of use: one goes on in the page. So does a keyboard that opened it from the
  // list beside it, which would have to pass all other rows.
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
  sparePress(el);
  swipeBack(entry);
  onBackGesture(handleBack, signal);
  return entry;
}

/** Opens a page with the usual head. */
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
 * For what can open only after an answer: tells then whether it is still wanted. Whoever has opened or asked for something
 * else meanwhile wants that.
 */
export function stillWanted(): () => boolean {
  const current = begin();
  const before = new Set<unknown>([...stack, ...askedPanels]);
  const inList = fromList();
  return () => {
    const wanted = current() && [...stack, ...askedPanels].every((open) => before.has(open));
    // However long the answer took, it was chosen there.
    if (wanted && inList) listPress = Date.now();
    return wanted;
  };
}

/** The user went elsewhere: what is still to open isn't wanted any more. */
export const dropWanted = (): void => void begin();

/** Takes back what the last tap asks for, if that still loads. */
let takeBack = (): boolean => false;

/**
 * What a tap asks for is on its way, until the returned function is called or something opens: a step back takes back the tap
 * alone, and what is beneath stays open.
 */
export function comes(): () => void {
  takeBack();
  const life = new AbortController();
  const { signal } = life;
  const pages = new Set(stack);
  const overlay = overlayStack.at(-1);
  onBackGesture(handleBack, signal);
  takeBack = () => {
    const loads = !signal.aborted && overlayStack.at(-1) === overlay && stack.every((entry) => pages.has(entry));
    life.abort();
    return loads;
  };
  return () => life.abort();
}

/** Closes pages without movement, and without telling the pages beneath, which may go as well. */
function closeAtOnce(pages: readonly PageEntry[]): void {
  stack.splice(0, stack.length, ...stack.filter((entry) => !pages.includes(entry)));
  for (const entry of pages.toReversed()) entry.close(true);
  uncover();
  arrange();
}

/** Closes every open page at once and goes on, unless the user stays for unsaved work. */
export function closeAllPages(then?: () => void): void {
  const pages = [...stack];
  leave(pages, () => {
    closeAtOnce(pages);
    then?.();
  });
}

/** The last back step, when nothing is open. The shell gives it, since it knows the tabs. */
let leaveTab = (): boolean => false;
export const onLastBack = (step: () => boolean): void => {
  leaveTab = step;
};

/** One step back; false when there is nothing left to close. */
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
