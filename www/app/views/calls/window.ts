import { ignore } from '#core/async';
import './window.css';
import { hasNative } from '#core/platform';
import { focusedNow, follow, giveFocus, keepTab } from '#kit/focus';
import { standAbove } from '#kit/gate';
import { $, $$, type Html, h, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { appRoot, makesWay, openOverlay, sparePress, standAlone } from '#kit/overlays';
import { haptic } from '#kit/touch';
import { pauseSound } from '#media/sound';

export interface Control {
  /** What `action` gets. */
  act: string;
  icon: IconName;
  label: string;
  /** What the label names is on. */
  on?: boolean;
  /** The same for a label that names what a tap would do. */
  lit?: boolean;
  /** How it stands now, for whoever doesn't see the icon. */
  state?: string;
  /** Hangs up. */
  end?: boolean;
  /** The others watch the user's screen, or a sum is asked for. */
  live?: boolean;
}

/** The row of round buttons below a call. */
export const controls = (all: Control[]): Html => html`
  <nav class="call-keys" aria-label="Управление звонком">${all.map(
    ({ act, icon: mark, label, on, lit, state, end, live }) =>
      html`<button class="${[(on || lit) && 'on', end && 'end', live && 'live'].filter(Boolean).join(' ')}" data-act="${act}" ${on !== undefined && html`aria-pressed="${String(on)}"`}>${icon(mark, 24)}${label}${state && html`<span class="unseen">, ${state}</span>`}</button>`,
  )}</nav>`;

/** Loudspeaker or earpiece, where there are both. */
export const speakerKey = (label: string, on: boolean): Control[] =>
  hasNative('setSpeaker') ? [{ act: 'speaker', icon: 'speaker', label, on }] : [];

/** Switched off, it says what a tap does. */
export const micKey = (on: boolean): Control =>
  on
    ? { act: 'mute', icon: 'mic', label: 'Микрофон', on }
    : { act: 'mute', icon: 'micOff', label: 'Вкл. микр.', state: 'микрофон выключен' };

/** What stands in place of the time while the user is in the other call. */
export const AWAY = 'На паузе: вы в другом звонке';

/** Silences music, messages and videos, for a call or what people watch in one. */
export function hushPage(): void {
  pauseSound();
  for (const film of $$<HTMLVideoElement>('video:not(.call-page *)')) if (!film.muted) film.pause();
}

interface Shown {
  /** The class of the call's own look. */
  cls: string;
  title: string;
  /** What is read out as it opens, in place of the title. */
  label?: string;
  icon: IconName;
  /** What kind of call it is, as a class of its bar. */
  mode?: string;
  act(name: string): unknown;
}

/** What each window that is up has covered as it came. */
const covered = new Map<CallWindow, Set<HTMLElement>>();

/** What is covered is out of use, and lies beneath the call also where it would stand higher: an opened picture, a dialog. */
function settle(parts: Iterable<HTMLElement>): void {
  const all = new Set([...covered.values()].flatMap((some) => [...some]));
  for (const part of parts) {
    part.inert = all.has(part);
    part.classList.toggle('under-call', part.inert);
  }
}

/** Those that have shrunk. The last one has the bar, and leaves it to the one before: no call goes on unseen. */
const small: CallWindow[] = [];

/**
 * The window of a call, over everything else. It shrinks to a bar while the call goes on; the last one to do so has the bar.
 * A tap on anything with `data-act` runs `act`.
 */
export class CallWindow {
  readonly el: HTMLElement;
  private bar: HTMLElement | null = null;
  private takeOff = () => {};
  private lowerBar = () => {};
  private readonly life = new AbortController();
  /** What had the focus before the call, or stands there by now. */
  private before = follow(null, this.life.signal);
  private time = '…';
  /** It waits for an answer, and doesn't make way for a page that opens beneath it. */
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
    // Nothing shows beside an element that fills the screen.
    if (document.fullscreenElement) void document.exitFullscreen().catch(ignore);
    appRoot().append(this.el);
    sparePress(this.el);
    this.rise();
  }

  /** Takes keys, focus and steps back from what lies beneath. */
  private rise(): void {
    const { el } = this;
    const at = focusedNow();
    // The focus goes back there after the call. The bar itself is no such place: who comes by it was elsewhere before.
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

  /** Names somebody whose name was hidden until now. */
  rename(title: string): void {
    this.shown.title = this.el.ariaLabel = title;
    const shown = this.bar && $('.name', this.bar);
    if (shown) shown.textContent = title;
  }

  /** How long the call has lasted, for the bar. */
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

  /** Shows how it ended for a while, and goes. Out of sight and with nothing to tell, it doesn't come up for that. */
  close(after = 0): void {
    const unseen = this.minimized && !after;
    // The window gives the page free at once, so that somebody who writes there can go on.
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
