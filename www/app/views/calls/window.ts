import { ignore } from '#core/async';
import './window.css';
import { hasNative } from '#core/platform';
import { focusedNow, follow, giveFocus } from '#kit/focus';
import { standAbove } from '#kit/gate';
import { $, $$, type Html, h, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { appRoot, makesWay, openOverlay } from '#kit/overlays';
import { keepTab, standAlone } from '#kit/panel';
import { haptic } from '#kit/touch';
import { pauseSound } from '#media/sound';

export interface Control {
  /** The name that the window's `act` gets. */
  act: string;
  icon: IconName;
  label: string;
  /** The feature named by the label is on. */
  on?: boolean;
  /** The control is lit although its label names the opposite action. */
  lit?: boolean;
  /** The current state for screen readers, which can't see the icon. */
  state?: string;
  /** Ends the call. */
  end?: boolean;
  /** Coloured: the user is sharing the screen, or the control sends tips. */
  live?: boolean;
}

/** The row of round buttons below a call. */
export const controls = (all: Control[]): Html => html`
  <nav class="call-keys" aria-label="Управление звонком">${all.map(
    ({ act, icon: mark, label, on, lit, state, end, live }) =>
      html`<button class="${[(on || lit) && 'on', end && 'end', live && 'live'].filter(Boolean).join(' ')}" data-act="${act}" ${on !== undefined && html`aria-pressed="${String(on)}"`}>${icon(mark, 24)}${label}${state && html`<span class="unseen">, ${state}</span>`}</button>`,
  )}</nav>`;

/** Switches between loudspeaker and earpiece. Browsers can't do that, only the phone's application. */
export const speakerKey = (label: string, on: boolean): Control[] =>
  hasNative('setSpeaker') ? [{ act: 'speaker', icon: 'speaker', label, on }] : [];

/** When the microphone is off, the label says what a tap does. */
export const micKey = (on: boolean): Control =>
  on
    ? { act: 'mute', icon: 'mic', label: 'Микрофон', on }
    : { act: 'mute', icon: 'micOff', label: 'Вкл. микр.', state: 'микрофон выключен' };

/** Replaces the duration while the user is in another call. */
export const AWAY = 'На паузе: вы в другом звонке';

/** Pauses music, voice messages and videos on the page. */
export function hushPage(): void {
  pauseSound();
  for (const film of $$<HTMLVideoElement>('video:not(.call-page *)')) if (!film.muted) film.pause();
}

interface Shown {
  /** The class of this kind of call. */
  cls: string;
  title: string;
  /** The accessible name when the window opens, if it differs from the title. */
  label?: string;
  icon: IconName;
  /** The mode of a group call, as a class of the bar. */
  mode?: string;
  act(name: string): unknown;
}

/** The dialogs and pages that each open call window covers. */
const covered = new Map<CallWindow, Set<HTMLElement>>();

/** Makes covered elements inert. The class moves them beneath the call: an opened picture or dialog has a higher `z-index`. */
function settle(parts: Iterable<HTMLElement>): void {
  const all = new Set([...covered.values()].flatMap((some) => [...some]));
  for (const part of parts) {
    part.inert = all.has(part);
    part.classList.toggle('under-call', part.inert);
  }
}

/** The minimised calls. The last one shows its bar; when it closes, the bar of the one before comes back. */
const small: CallWindow[] = [];

/**
 * The window of a call, above everything else. It can be minimised to a bar while the call goes on. A tap on an
 * element with `data-act` runs `act`.
 */
export class CallWindow {
  readonly el: HTMLElement;
  private bar: HTMLElement | null = null;
  private takeOff = () => {};
  private lowerBar = () => {};
  private readonly life = new AbortController();
  /** Finds the element that had the focus before the call, or its successor after a redraw. */
  private before = follow(null, this.life.signal);
  private time = '…';
  /** A ringing call isn't minimised when a page opens beneath it. */
  rings = false;

  constructor(private readonly shown: Shown) {
    this.el = h(html`
      <section class="call-page ${shown.cls}" data-theme="dark" role="dialog" aria-modal="true" aria-label="${shown.label ?? shown.title}" tabindex="-1"></section>`);
    this.el.addEventListener('keydown', (event) => keepTab(this.el, event));
    this.el.addEventListener('click', ({ target }) => {
      const act = (target as Element).closest<HTMLElement>('[data-act]')?.dataset.act;
      if (!act) return;
      haptic(10);
      if (act === 'minimize') this.minimize();
      else shown.act(act);
    });
    // An element in full-screen mode would hide the call.
    if (document.fullscreenElement) void document.exitFullscreen().catch(ignore);
    appRoot().append(this.el);
    this.rise();
  }

  /** Takes over the keyboard, the focus and the back key. */
  private rise(): void {
    const { el } = this;
    const at = focusedNow();
    // The focus returns there after the call. The bar doesn't count: it is about to disappear.
    if (at && at !== document.body && !at.matches('.call-mini')) this.before = follow(at, this.life.signal);
    const beneath = new Set($$(':scope > :is([aria-modal="true"], .backdrop):not([hidden])', appRoot()).filter((part) => part !== el));
    for (const others of covered.values()) others.delete(el);
    covered.set(this, beneath);
    settle([...beneath, el]);
    const ends = [standAlone(el), openOverlay(() => this.minimize()), makesWay(() => this.rings || this.minimize()), standAbove(el)];
    el.focus({ preventScroll: true });
    this.takeOff = () => {
      this.takeOff = () => {};
      for (const end of ends) end();
      covered.delete(this);
      settle(beneath);
      if (el.contains(document.activeElement) || document.activeElement === document.body) giveFocus(this.before());
    };
  }

  get minimized(): boolean {
    return !!this.el.hidden;
  }

  /** Shows a name that was hidden until the call was answered. */
  rename(title: string): void {
    this.shown.title = this.el.ariaLabel = title;
    const shown = this.bar && $('.name', this.bar);
    if (shown) shown.textContent = title;
  }

  /** Updates the duration in the bar. */
  tick(time: string): void {
    this.time = time;
    const place = this.bar?.lastElementChild;
    if (place) place.textContent = `· ${time}`;
  }

  minimize(): void {
    if (this.minimized) return;
    this.takeOff();
    this.el.hidden = true;
    small.push(this);
    this.showBar();
  }

  private showBar(): void {
    for (const other of $$('.call-mini')) other.remove();
    const { icon: mark, title, mode } = this.shown;
    this.bar = h(
      html`<button class="call-mini ${mode}">${icon(mark, 18)}<span class="name">${title}</span><span>· ${this.time}</span></button>`,
    );
    this.bar.addEventListener('click', () => this.restore());
    appRoot().append(this.bar);
    this.lowerBar = standAbove(this.bar);
  }

  private grow(): void {
    if (!this.minimized) return;
    this.el.hidden = false;
    this.bar?.remove();
    this.lowerBar();
    small.splice(small.indexOf(this), 1);
    small.at(-1)?.showBar();
  }

  restore(): void {
    if (!this.minimized) return;
    this.grow();
    this.rise();
  }

  /** Closes the window, `after` so many ms in which it shows why the call ended. A minimised one without a reason to show stays hidden. */
  close(after = 0): void {
    const unseen = this.minimized && !after;
    // The page beneath is usable at once, while the window still fades.
    this.takeOff();
    this.grow();
    this.life.abort();
    if (unseen) return this.el.remove();
    setTimeout(() => {
      this.el.classList.add('leave');
      setTimeout(() => this.el.remove(), 400);
    }, after);
  }
}
