import { saverActive } from '#core/settings';
import { $, h, html } from '#kit/html';
import { ease } from './ease';
import type { ViewerItem } from './screens';
import { Slide } from './slide';

/** The distance between two slides, in pixels. */
const GAP = 24;

/** The slides side by side. Only the visible one and its neighbours exist, so that swiping shows them at once. */
export class Strip {
  private readonly el = h(html`<div class="viewer-strip" style="--gap:${GAP}px"></div>`);
  private readonly slides = new Map<number, Slide>();
  private index = -1;

  constructor(
    private readonly layer: HTMLElement,
    private items: readonly ViewerItem[],
    private readonly onShow: (index: number, count: number, slide: Slide) => void,
  ) {
    $('.viewer-stage', layer)!.append(this.el);
  }

  get slide(): Slide {
    return this.slides.get(this.index)!;
  }

  get single(): boolean {
    return this.items.length < 2;
  }

  /** Moves the strip by so many pixels. At its ends it moves more slowly than the finger. */
  drag(x: number): void {
    const ends = !this.items[this.index - Math.sign(x)];
    this.el.style.transform = `translateX(${ends ? x / 3 : x}px)`;
  }

  /** Returns the strip to its place. */
  drop(): void {
    ease(this.el, '');
  }

  /** Shows the next or previous slide; false at the end. */
  step(by: number): boolean {
    const next = this.index + by;
    if (!this.items[next]) return false;
    const way = by * (this.el.clientWidth + GAP);
    this.show(next);
    // `show` has put the new slide into the middle. The strip is moved so that the slide is where it was before, and slides in from there.
    const { m41: x } = new DOMMatrix(getComputedStyle(this.el).transform);
    this.el.style.transform = `translateX(${x + way}px)`;
    this.drop();
    return true;
  }

  show(index: number): void {
    this.slides.get(this.index)?.rest();
    this.index = index;
    this.arrange();
    this.slide.begin();
    this.onShow(index, this.items.length, this.slide);
  }

  /**
   * Removes items, for example of a deleted message. If the visible one is among them, the next or else the previous one
   * follows. False when none is left.
   */
  leaveOut(isGone: (item: ViewerItem) => boolean): boolean {
    const { slide, index, items } = this;
    const left = items.filter((item) => !isGone(item));
    if (left.length === items.length) return true;
    const next = items.slice(index).find((item) => !isGone(item)) ?? items.slice(0, index).findLast((item) => !isGone(item));
    if (!next) return false;
    const stays = next === slide.item;
    if (stays) this.slides.delete(index);
    this.clear();
    this.items = left;
    this.index = left.indexOf(next);
    if (stays) this.slides.set(this.index, slide);
    this.arrange();
    if (!stays) this.slide.begin();
    this.onShow(this.index, left.length, this.slide);
    return true;
  }

  /** Creates the visible slide and its neighbours, and removes all others. */
  private arrange(): void {
    const { index } = this;
    for (const at of this.slides.keys()) if (Math.abs(at - index) > 1) this.remove(at);
    // With data saving, neighbours load only when they are shown.
    const near = saverActive() ? [index] : [index, index - 1, index + 1];
    for (const at of near) if (this.items[at] && !this.slides.has(at)) this.add(at);
    for (const [at, slide] of this.slides) slide.stand(at - index);
  }

  clear(): void {
    for (const at of this.slides.keys()) this.remove(at);
  }

  private add(at: number): void {
    const slide = new Slide(this.items[at], this.layer);
    this.slides.set(at, slide);
    this.el.append(slide.el);
  }

  private remove(at: number): void {
    this.slides.get(at)?.remove();
    this.slides.delete(at);
  }
}
