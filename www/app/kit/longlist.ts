import { afterFrame, perFrame } from '#core/async';
import { untilLoaded } from '#core/net/untilanswered';
import { showError } from './actions';
import { drawAlone, type Html, h, html, none } from './html';
import { appRoot, sparePress } from './overlays';
import { renew } from './redraw';

type Key = string | number;

/** Rows that are one button or link. Those with several things to press are left to the Tab key. */
const LED = 'button, a';

interface Row {
  el: HTMLElement;
  markup: string;
}

export interface LongListOptions<T> {
  key(item: T): Key;
  row(item: T): Html;
  /**
   * What taps do: on an element with `data-act`, the function of that name, elsewhere on the row the one named `open`.
   * Where one fails, the user is told why.
   */
  acts?: Record<string, (item: T, element: HTMLElement) => unknown>;
  /** The usual height of a row, for as long as none is there to be measured. */
  height?: number;
  /** The root is a grid, where rows stand side by side as far as there is room. */
  grid?: boolean;
  /** The last row has come near the eye: a list that is fetched in pages asks for the next one. */
  onEnd?(): void;
  signal?: AbortSignal;
}

/** All in pixels. What is there at first; the other rows come and go a part a frame: each has its cost in every frame. */
const START = 2000;
const PART = 450;
/** Where the user looks at an empty place already, time matters more. */
const HASTE = 1500;
/** Rows are there as far as this from the window, and go when they are farther than that. */
const NEAR = 1200;
const FAR = 2200;
/** Rows that have gone are kept for their return, with their pictures. */
const SPARE = 200;

/**
 * A list of any length, of which only the rows near the eye exist. The element holds nothing else. Rows may differ in
 * height: what is on screen keeps its place while others come and go above it.
 */
export class LongList<T> {
  items: readonly T[] = [];
  private readonly drawn = new Map<Key, Row>();
  private readonly spare = new Map<Key, Row>();
  /** The keys of the drawn rows, from the top, and the place of the first one in the list. */
  private keys: Key[] = [];
  private from = 0;
  /** Stands for the rows above them. */
  private readonly room = h(html`<div style="grid-column:1/-1"></div>`);
  /** How high it is. */
  private above = 0;
  private height: number;
  private scroller: Element | null = null;
  /** Whether the arrow keys lead through the rows. */
  private led = false;

  constructor(
    readonly root: HTMLElement,
    private readonly options: LongListOptions<T>,
  ) {
    this.height = options.height ?? 64;
    root.dataset.moves = '';
    // The list keeps its place by itself. The browser's own anchoring would move it a second time.
    root.style.overflowAnchor = 'none';
    // Room is kept below for rows that aren't drawn yet: a grid must not stretch the others into it.
    root.style.alignContent = 'start';
    const onScroll = ({ target }: Event) => {
      if (!(target as Node).contains(root)) return;
      this.scroller = target === document ? document.scrollingElement : (target as Element);
      this.soon();
    };
    document.addEventListener('scroll', onScroll, { capture: true, passive: true, signal: options.signal });
    // While the list is out of sight, it may change or lose its place, and no scroll event comes when it is back.
    const sight = new IntersectionObserver(this.soon);
    sight.observe(root);
    options.signal?.addEventListener('abort', () => sight.disconnect());
    if (options.acts) root.addEventListener('click', (event) => void this.act(event.target as Element).catch(showError));
  }

  /** Shows these items in this order. `changed` names those whose rows may differ or move; without it, all are looked at. */
  show(items: readonly T[], changed?: ReadonlySet<Key>): void {
    const { keys } = this;
    if (!keys.length) this.root.replaceChildren();
    this.items = items;
    const start = this.rowsIn(START);
    let from = this.lineOf(Math.min(this.from, Math.max(0, items.length - start)));
    let to = from + Math.max(keys.length, start);
    const staying = changed ? keys.filter((key) => !changed.has(key)) : [];
    if (staying.length) {
      // Items that came in between the staying rows are drawn too, and none of these rows has to go for them.
      from = this.from && this.placeOf(staying[0], this.from);
      to = this.placeOf(staying.at(-1)!, this.from + keys.length - 1) + 1;
      // A changed row at either end stays as well, and with it the focus.
      const isDrawn = (place: number) => place in items && this.drawn.has(this.options.key(items[place]));
      while (isDrawn(from - 1)) from--;
      while (isDrawn(to)) to++;
      from = this.lineOf(from);
    }
    const comesNext = to in items && changed?.has(this.options.key(items[to]));
    // As long as no row more or less stands there, they are as near to the eye as before.
    const stays = staying.length > 0 && !comesNext && from === this.from && to === from + keys.length;
    this.draw(from, to, changed);
    if (!stays) this.soon();
    if (!this.led && this.rows[0]?.matches(LED)) this.lead();
  }

  /** From here on the arrows lead through the rows. */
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

  /** Draws the rows of these items again. */
  refresh(...keys: Key[]): void {
    this.show(this.items, new Set(keys));
  }

  /** The item whose row the element is, or lies in. */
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
    if (element && !element.isConnected) sparePress(appRoot());
  }

  /** The place at the beginning of its line: in a grid, nothing may move sideways when others above it come and go. */
  private lineOf(place: number): number {
    return place && this.options.grid ? place - (place % getComputedStyle(this.root).gridTemplateColumns.split(' ').length) : place;
  }

  private readonly rowsIn = (pixels: number): number => Math.ceil(pixels / this.height);

  /** Where an item is that stood about there. */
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
      // One that can't be drawn leaves its place: the rows at both ends tell where the list is.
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

    // Nothing is measured out of sight: what is there keeps its place.
    const above = from === this.from ? this.above : from * this.height;
    this.from = from;
    this.keys = keys;
    this.setRoom(above);
    let at = from ? this.room.nextElementSibling : root.firstElementChild;
    for (const item of wanted) {
      const el = this.row(item, changed);
      // The row became another kind of element, in its place.
      if (at && at.parentElement !== root) at = el;
      // The one that stood here has moved down, and comes when it is its turn.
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

  /** The first of these rows that the user sees: it is held where it is, whatever changes above it. */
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

  /** Brings the rows to where the user looks. */
  private follow(): void {
    const { rows, items, rowsIn, options } = this;
    if (!rows.length || options.signal?.aborted) return;
    // Hidden rows are neither near nor far. Those of a tab out of sight seem to be scrolled to its top.
    if (!this.root.checkVisibility()) return;
    const top = rows[0].getBoundingClientRect().top;
    const bottom = rows.at(-1)!.getBoundingClientRect().bottom;
    // Rows at the ends may have no height of their own, and say nothing about the others then.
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
      // A row may be higher than all that is kept around the window: it stays until it has passed.
      while (from > this.from && (rows[from - this.from - 1]?.getBoundingClientRect().bottom ?? 0) > -PART) from--;
      while (to < this.from + rows.length && rows[Math.max(0, to - this.from)].getBoundingClientRect().top < innerHeight + PART) to++;
    }
    from = this.lineOf(from);
    if (to >= items.length && bottom - innerHeight < NEAR) options.onEnd?.();
    if (from === this.from && to === this.from + rows.length) return;
    this.draw(from, to, new Set());
    // Laid out here, between the frames, the rows cost the next one only their drawing.
    void this.root.offsetHeight;
    this.soon();
  }
}
