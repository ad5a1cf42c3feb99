import './window.css';
import { $$, type Html, h, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { appRoot, openOverlay } from '#kit/overlays';
import { haptic } from '#kit/touch';

export interface Control {
  /** What `action` gets. */
  act: string;
  icon: IconName;
  label: string;
  on?: boolean;
  /** Hangs up. */
  end?: boolean;
  /** The others watch the user's screen, or a sum is asked for. */
  live?: boolean;
}

/** The row of round buttons below a call. */
export const controls = (all: Control[]): Html => html`
  <nav class="call-keys" aria-label="Управление звонком">${all.map(
    ({ act, icon: mark, label, on, end, live }) =>
      html`<button class="${[on && 'on', end && 'end', live && 'live'].filter(Boolean).join(' ')}" data-act="${act}">${icon(mark, 24)}${label}</button>`,
  )}</nav>`;

interface Shown {
  /** The class of the call's own look. */
  cls: string;
  title: string;
  icon: IconName;
  act(name: string): unknown;
}

/**
 * The window of a call, over everything else. It shrinks to a bar while the call goes on; the last one to do so has the bar.
 * A tap on anything with `data-act` runs `act`.
 */
export class CallWindow {
  readonly el: HTMLElement;
  private bar: HTMLElement | null = null;
  private takeOff = () => {};
  private time = '…';

  constructor(private readonly shown: Shown) {
    this.el = h(html`<section class="call-page ${shown.cls}" data-theme="dark" aria-label="${shown.title}"></section>`);
    this.el.addEventListener('click', ({ target }) => {
      const act = (target as Element).closest<HTMLElement>('[data-act]')?.dataset.act;
      if (!act) return;
      haptic(10);
      if (act === 'minimize') this.minimize();
      else shown.act(act);
    });
    appRoot().append(this.el);
    this.takeOff = openOverlay(() => this.minimize());
  }

  get minimized(): boolean {
    return !!this.el.hidden;
  }

  /** How long the call has lasted, for the bar. */
  tick(time: string): void {
    this.time = time;
    const place = this.bar?.lastElementChild;
    if (place) place.textContent = `· ${time}`;
  }

  minimize(): void {
    if (this.minimized) return;
    this.el.hidden = true;
    this.takeOff();
    for (const other of $$('.call-mini')) other.remove();
    const { icon: mark, title } = this.shown;
    this.bar = h(html`<button class="call-mini">${icon(mark, 18)}<span class="name">${title}</span><span>· ${this.time}</span></button>`);
    this.bar.addEventListener('click', () => this.restore());
    appRoot().append(this.bar);
  }

  restore(): void {
    if (!this.minimized) return;
    this.bar?.remove();
    this.el.hidden = false;
    this.takeOff = openOverlay(() => this.minimize());
  }

  /** Shows how it ended for a while, and goes. */
  close(after = 0): void {
    this.restore();
    this.takeOff();
    setTimeout(() => {
      this.el.classList.add('leave');
      setTimeout(() => this.el.remove(), 400);
    }, after);
  }
}
