import { afterFrame, perFrame } from '#core/async';
import { untilLoaded } from '#core/net/untilanswered';
import { showError } from './actions';
import { drawAlone, type Html, h, html, none } from './html';
import { renew } from './redraw';

type Key = string | number;

/** Only rows that are a single button or link get arrow keys. Rows with several buttons are left to the Tab key. */
const LED = 'button, a';

interface Row {
  el: HTMLElement;
  markup: string;
}

export interface LongListOptions<T> {
  key(item: T): Key;
  row(item: T): Html;
  /** The function named by the `data-act` of the tapped element, or `open` for a tap elsewhere on the row. Errors show as a toast. */
  acts?: Record<string, (item: T, element: HTMLElement) => unknown>;
  /** The expected height of a row, until some can be measured. */
  height?: number;
  /** The root is a CSS grid with several rows side by side. */
  grid?: boolean;
  /** Called when the last row is near the window, to load the next page. */
  onEnd?(): void;
  signal?: AbortSignal;
}

/** All in pixels. `START` is drawn first, then `PART` in each frame, since every row costs time in its frame. */
const START = 2000;
const PART = 450;
/** If the window is further than this from the drawn rows, the user sees an empty place, and everything is drawn at once. */
const HASTE = 1500;
/** Rows are drawn up to `NEAR` from the window, and removed beyond `FAR`. */
const NEAR = 1200;
const FAR = 2200;
/** How many removed rows are kept with their loaded pictures, in case they come back. */
const SPARE = 200;

/**
 * A list of any length that draws only the rows near the window. The element must contain nothing else. Rows may have different heights:
 * visible ones keep their place while others are added or removed above.
 */
export class LongList<T> {
  items: readonly T[] = [];
  private readonly drawn = new Map<Key, Row>();
  private readonly spare = new Map<Key, Row>();
  /** The keys of the drawn rows, and the index of the first one. */
  private keys: Key[] = [];
  private from = 0;
  /** A placeholder for the rows above. */
  private readonly room = h(html`<div style="grid-column:1/-1"></div>`);
  /** The height of `room`. */
  private above = 0;
  private height: number;
  private scroller: Element | null = null;
  /** Whether the arrow keys are set up. */
  private led = false;

  constructor(
    readonly root: HTMLElement,
    private readonly options: LongListOptions<T>,
  ) {
    this.height = options.height ?? 64;
    root.dataset.moves = '';
    // The list keeps visible rows in place by itself. The browser's scroll anchoring would move them a second time.
    root.style.overflowAnchor = 'none';
    // There is free space for rows below, into which a grid would stretch the drawn ones.
    root.style.alignContent = 'start';
    const onScroll = ({ target }: Event) => {
      if (!(target as Node).contains(root)) return;
      this.scroller = target === document ? document.scrollingElement : (target as Element);
      this.soon();
    };
    document.addEventListener('scroll', onScroll, { capture: true, passive: true, signal: options.signal });
    // A hidden list may change, and no scroll event comes when it is visible again.
    const sight = new IntersectionObserver(this.soon);
    sight.observe(root);
    options.signal?.addEventListener('abort', () => sight.disconnect());
    if (options.acts) root.addEventListener('click', (event) => void this.act(event.target as Element).catch(showError));
  }

  /** Shows these items in this order. `changed` has the keys of rows that may differ or move; by default, all rows are compared. */
  show(items: readonly T[], changed?: ReadonlySet<Key>): void {
    const { keys } = this;
    if (!keys.length) this.root.replaceChildren();
    this.items = items;
    const start = this.rowsIn(START);
    let from = this.lineOf(Math.min(this.from, Math.max(0, items.length - start)));
    let to = from + Math.max(keys.length, start);
    const staying = changed ? keys.filter((key) => !changed.has(key)) : [];
    if (staying.length) {
      // New items between rows that stay are drawn as well.
      from = this.from && this.placeOf(staying[0], this.from);
      to = this.placeOf(staying.at(-1)!, this.from + keys.length - 1) + 1;
      // Changed rows at both ends stay, too, and keep the focus.
      const isDrawn = (place: number) => place in items && this.drawn.has(this.options.key(items[place]));
      while (isDrawn(from - 1)) from--;
      while (isDrawn(to)) to++;
      from = this.lineOf(from);
    }
    const comesNext = to in items && changed?.has(this.options.key(items[to]));
    // If the same number of rows is drawn, `follow` has nothing to do.
    const stays = staying.length > 0 && !comesNext && from === this.from && to === from + keys.length;
    this.draw(from, to, changed);
    if (!stays) this.soon();
    if (!this.led && this.rows[0]?.matches(LED)) this.lead();
  }

  /** Sets up the arrow keys. */
  private lead(): void {
    const { root, options } = this;
    this.led = true;
    const reach = async (end: boolean) => {
      root.scrollIntoView({ block: end ? 'end' : 'start' });
      // The rows at that end are drawn within the next frames.
      for (let frame = 0; frame < 4; frame++) await afterFrame();
    };
    const rows = () => this.rows.filter((row) => row.matches(LED));
    const { grid, signal } = options;
    void untilLoaded(() => import('./arrows')).then(({ oneStop }) => oneStop(root, { rows, grid, reach, signal }));
  }

  /** Redraws the rows with these keys. */
  refresh(...keys: Key[]): void {
    this.show(this.items, new Set(keys));
  }

  /** The item of the row that contains the element. */
  itemOf(element: Element): T | undefined {
    const row = this.rows.findIndex((el) => el.contains(element));
    return row < 0 ? undefined : this.items[this.from + row];
  }

  /** The drawn rows, from the top. */
  get rows(): HTMLElement[] {
    return this.keys.map((key) => this.drawn.get(key)!.el);
  }

  private async act(target: Element): Promise<void> {
    const row = this.rows.find((el) => el.contains(target));
    const item = row && this.itemOf(row);
    if (!row || item === undefined) return;
    const element = target.closest<HTMLElement>('[data-act]');
    if (element && row.contains(element)) await this.options.acts![element.dataset.act!]?.(item, element);
    else await this.options.acts!.open?.(item, row);
  }

  /** In a grid, the index of the first item in the same line. Otherwise rows would move sideways when others are added above. */
  private lineOf(place: number): number {
    return place && this.options.grid ? place - (place % getComputedStyle(this.root).gridTemplateColumns.split(' ').length) : place;
  }

  private readonly rowsIn = (pixels: number): number => Math.ceil(pixels / this.height);

  /** The index of an item, searched from where it was before. */
  private placeOf(key: Key, about: number): number {
    const is = (place: number) => place >= 0 && place < this.items.length && this.options.key(this.items[place]) === key;
    for (let off = 0; off <= this.items.length; off++) {
      if (is(about - off)) return about - off;
      if (is(about + off)) return about + off;
    }
    return about;
  }

  private row(item: T, changed?: ReadonlySet<Key>): HTMLElement {
    const key = this.options.key(item);
    const there = this.drawn.get(key);
    if (there && changed && !changed.has(key)) return there.el;
    const old = there ?? this.spare.get(key);
    this.spare.delete(key);
    const drawing = drawAlone(() => this.options.row(item));
    const markup = drawing.toString();
    let el = old?.el;
    if (!old || old.markup !== markup) {
      // An item that can't be drawn gets an empty row, since the number of rows must stay right.
      const fresh = h(drawing === none ? html`<div></div>` : drawing);
      if (el?.tagName === fresh.tagName) renew(el, fresh);
      else {
        el?.replaceWith(fresh);
        el = fresh;
      }
    }
    this.drawn.set(key, { el: el!, markup });
    return el!;
  }

  private draw(from: number, to: number, changed?: ReadonlySet<Key>): void {
    const { root, drawn, spare } = this;
    const wanted = this.items.slice(from, to);
    const keys = wanted.map(this.options.key);
    const stays = new Set(keys);
    const held = this.inSight((key) => stays.has(key) && !changed?.has(key));
    const before = held?.getBoundingClientRect().top ?? 0;
    for (const [key, row] of drawn) {
      if (stays.has(key)) continue;
      row.el.remove();
      drawn.delete(key);
      spare.set(key, row);
    }
    for (const key of spare.keys()) if (spare.size > SPARE) spare.delete(key);

    // In a hidden list nothing can be measured, so the old height stays.
    const above = from === this.from ? this.above : from * this.height;
    this.from = from;
    this.keys = keys;
    this.setRoom(above);
    let at = from ? this.room.nextElementSibling : root.firstElementChild;
    for (const item of wanted) {
      const el = this.row(item, changed);
      // The row was replaced by another kind of element.
      if (at && at.parentElement !== root) at = el;
      // The row that was here has moved down, and follows later.
      if (el !== at && el === at?.nextElementSibling) at = el;
      if (el === at) at = el.nextElementSibling;
      else {
        const focused = document.activeElement === el;
        root.insertBefore(el, at);
        if (focused) el.focus({ preventScroll: true });
      }
    }
    const more = from + wanted.length < this.items.length;
    root.style.minHeight = more ? `${this.items.length * this.height}px` : '';
    if (!held) return;
    const moved = held.getBoundingClientRect().top - before;
    if (!moved) return;
    const room = above - moved;
    if (from && room > 0) this.setRoom(room);
    else this.scroller?.scrollBy({ top: moved, behavior: 'instant' });
  }

  /** The first visible row that `may` be held in place while others change above it. */
  private inSight(may: (key: Key) => boolean): HTMLElement | undefined {
    const { scroller } = this;
    if (!scroller?.scrollTop) return undefined;
    const top = Math.max(0, scroller.getBoundingClientRect().top);
    const key = this.keys.find((key) => may(key) && this.drawn.get(key)!.el.getBoundingClientRect().bottom > top);
    return key === undefined ? undefined : this.drawn.get(key)!.el;
  }

  private setRoom(height: number): void {
    this.above = height;
    this.room.style.height = `${height}px`;
    if (!height) this.room.remove();
    else if (!this.room.isConnected) this.root.prepend(this.room);
  }

  private readonly soon = perFrame(() => this.follow());

  /** Draws the rows near the window, and removes those that are far away. */
  private follow(): void {
    const { rows, items, rowsIn, options } = this;
    if (!rows.length || options.signal?.aborted) return;
    // In a hidden tab, rows seem to be scrolled to the top.
    if (!this.root.checkVisibility()) return;
    const top = rows[0].getBoundingClientRect().top;
    const bottom = rows.at(-1)!.getBoundingClientRect().bottom;
    // If the rows have no height, they can't tell that of others.
    if (bottom > top) this.height = (bottom - top) / rows.length;
    let [from, to] = [this.from, this.from + rows.length];
    if (bottom < -HASTE || top > innerHeight + HASTE) {
      const above = -this.root.getBoundingClientRect().top - START / 3;
      from = Math.max(0, Math.min(items.length - rowsIn(START), Math.floor(above / this.height)));
      to = from + rowsIn(START);
    } else {
      const step = (there: number) => (there < 0 ? rowsIn(HASTE) : there < NEAR ? rowsIn(PART) : there > FAR ? -rowsIn(PART) : 0);
      from = Math.max(0, from - step(-top));
      to = Math.min(items.length, to + step(bottom - innerHeight));
      // A row may be higher than `FAR`. It stays until it has left the window.
      while (from > this.from && (rows[from - this.from - 1]?.getBoundingClientRect().bottom ?? 0) > -PART) from--;
      while (to < this.from + rows.length && rows[Math.max(0, to - this.from)].getBoundingClientRect().top < innerHeight + PART) to++;
    }
    from = this.lineOf(from);
    if (to >= items.length && bottom - innerHeight < NEAR) options.onEnd?.();
    if (from === this.from && to === this.from + rows.length) return;
    this.draw(from, to, new Set());
    // Forces the layout between two frames, so that the next frame only has to paint the rows.
    void this.root.offsetHeight;
    this.soon();
  }
}
