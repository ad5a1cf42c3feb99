import { after } from '#core/async';
import { animate, EASE } from '#kit/motion';
import type { ChatView } from '../view';

/** Nearer than this to the end, the list follows what comes there. */
const NEAR = 160;

/** Nearer than this to the end, the list stays there by itself while its content grows. */
const END = 4;

/** Browsers that keep no place by themselves let a turn of the wheel run to its end as if nothing had come in above. */
const OVERRIDES = !CSS.supports('overflow-anchor', 'auto');

/** Where the user reads, as last measured. Whatever changes in the list, this stays where it is. */
export class ReadingPlace {
  /** The last row that begins above the lower edge, and where it begins in the content. */
  private at: { row: HTMLElement | null; y: number } = { row: null, y: 0 };
  /** Where the user was led to. Until they scroll on, this row holds the place, and not the last one in sight. */
  private target: HTMLElement | null = null;
  /** The height of the visible part. */
  private height = 0;
  private distance = { above: 0, below: 0 };
  private lastStep = 0;
  /** When the wheel was last turned. */
  private wheeledAt = Number.NEGATIVE_INFINITY;
  /** The next change of place shows as a movement. */
  private gliding = false;
  private movement: Animation | null = null;
  private missed = 0;

  /** At first the list stands at its end. */
  constructor(private readonly view: Pick<ChatView, 'list' | 'scroller' | 'signal'>) {}

  /** The row that holds the place: mostly the last one in sight. */
  get row(): HTMLElement | null {
    return this.at.row;
  }

  /** How far away the beginning of the list is, and its end. */
  get above(): number {
    return this.distance.above;
  }

  get below(): number {
    return this.distance.below;
  }

  /** How far the last scroll step went, downwards. */
  get step(): number {
    return this.lastStep;
  }

  get nearEnd(): boolean {
    return this.below < NEAR;
  }

  /** Messages of others that came while the user read further up. */
  get newBelow(): number {
    return this.missed;
  }

  miss(): void {
    this.missed++;
  }

  missNothing(): void {
    this.missed = 0;
  }

  /** What comes at the end next is to be seen by whoever is nearly there. Answers whether the list will go along. */
  followEnd(): boolean {
    if (!this.nearEnd) return false;
    this.target = null;
    this.distance.below = 0;
    this.gliding = false;
    return true;
  }

  /** Whoever stands at the end of a part of the history goes on reading there. */
  leaveEnd(): void {
    this.distance.below = Math.max(this.below, NEAR);
  }

  /** Leads to the end, or keeps the list there once it has a size. */
  toEnd(smooth = false): void {
    this.target = null;
    this.distance.below = 0;
    this.gliding = smooth;
    this.settle();
  }

  /** Brings a row to the middle of the visible part; one that is higher than it shows its beginning. */
  toRow(row: HTMLElement): void {
    const { above } = this;
    this.scrollTo(this.yOf(row) - Math.max(0, this.view.scroller.clientHeight - row.offsetHeight) / 2);
    // The row holds the place while others around it are still growing.
    this.target = row;
    this.measure();
    this.glide(this.above - above);
  }

  /** After other messages took the place of the list: the next movement comes from the side on which the old ones were. */
  enterFrom(side: 'above' | 'below'): void {
    this.distance.above = side === 'above' ? this.view.scroller.scrollHeight : 0;
  }

  /** Changes the list while what the user reads stays where it is. */
  hold(change: () => void): void {
    // Other rows in sight stand in for the one that may leave.
    const seen: [HTMLElement, number][] = [];
    if (this.below >= END && this.view.scroller.clientHeight)
      for (
        let { row } = this.at;
        row && this.yOf(row) + row.offsetHeight > this.above;
        row = row.previousElementSibling as HTMLElement | null
      )
        seen.push([row, this.yOf(row)]);
    change();
    if (!this.row?.isConnected) {
      const left = seen.find(([row]) => row.isConnected);
      if (left) this.at = { row: left[0], y: left[1] };
    }
    this.settle();
  }

  /** A row was built anew. */
  replace(old: HTMLElement, row: HTMLElement): void {
    if (this.row === old) this.at.row = row;
    if (this.target === old) this.target = row;
  }

  /** Follows the list's position and size as long as the view lives. `moved` runs after the user scrolled or the size changed. */
  watch(moved: () => void): void {
    const { scroller, list, signal } = this.view;
    scroller.addEventListener(
      'scroll',
      () => {
        // The echo of a place that was set here says nothing new; content that came since would only confuse it.
        // While the visible part changes its size the browser moves the list by itself, and it is settled in a moment.
        const { above } = this;
        if (scroller.scrollTop === above || scroller.clientHeight !== this.height) return;
        this.target = null;
        this.measure();
        this.lastStep = this.above - above;
        moved();
      },
      { passive: true, signal },
    );
    const turn = () => {
      this.wheeledAt = performance.now();
    };
    scroller.addEventListener('wheel', turn, { passive: true, signal });
    // Runs after layout and before painting, so nobody sees the list out of place.
    const sizes = new ResizeObserver(() => {
      this.settle();
      moved();
    });
    sizes.observe(scroller);
    sizes.observe(list);
    signal.addEventListener('abort', () => sizes.disconnect());
  }

  private yOf(row: HTMLElement): number {
    return this.view.list.offsetTop + row.offsetTop;
  }

  /** The last row that begins above a height in the content. */
  private rowAt(y: number): HTMLElement | null {
    const rows = this.view.list.children as HTMLCollectionOf<HTMLElement>;
    let [low, high] = [0, rows.length - 1];
    // Mostly the user reads at the end.
    if (high > 0 && this.yOf(rows[high]) < y) return rows[high];
    while (low < high) {
      const middle = (low + high + 1) >> 1;
      if (this.yOf(rows[middle]) < y) low = middle;
      else high = middle - 1;
    }
    return rows[low] ?? null;
  }

  private measure(): void {
    const { scrollTop: above, clientHeight: height, scrollHeight } = this.view.scroller;
    const row = this.target?.isConnected ? this.target : this.rowAt(above + height);
    this.at = { row, y: row ? this.yOf(row) : 0 };
    this.height = height;
    this.distance = { above, below: scrollHeight - above - height };
    this.lastStep = 0;
  }

  /** Sets the scroll position. Where a wheel scroll that still runs would override it, that one ends; the next goes on from here. */
  private scrollTo(top: number): void {
    const { scroller } = this.view;
    if (OVERRIDES && performance.now() - this.wheeledAt < 500 && Math.abs(top - scroller.scrollTop) >= 1) {
      scroller.style.overflowY = 'hidden';
      void scroller.offsetHeight;
      scroller.style.overflowY = '';
    }
    scroller.scrollTop = top;
  }

  /** Brings the list back to where the user reads after something changed its size, or that of the page. */
  private settle(): void {
    const { scroller } = this.view;
    const { above, below, height } = this;
    const { row, y } = this.at;
    // A page beneath another may have no size; its place is kept until it shows again.
    if (!scroller.clientHeight) return;
    if (below < END) this.scrollTo(scroller.scrollHeight);
    // Seen from the lower edge, so that the keyboard and a growing field push up what stands above them.
    else if (row?.isConnected) this.scrollTo(above + this.yOf(row) - y + height - scroller.clientHeight);
    this.measure();
    if (this.gliding) this.glide(this.above - above);
    this.gliding = false;
  }

  /**
   * The list is at its new place at once and only looks as if it were still on its way: nothing that comes meanwhile can
   * stop it half-way, and however far the way is, it takes a moment.
   */
  private glide(distance: number): void {
    const { list, scroller, signal } = this.view;
    const most = scroller.clientHeight / 2;
    const from = Math.max(-most, Math.min(most, distance));
    if (!from) return;
    // The end of an animation keeps the page busy for some more frames, so this one never ends: it is held once all stands.
    const moving = animate(
      list,
      [{ transform: `translateY(${from}px)`, easing: EASE }, { transform: 'translateY(0)', offset: 0.28 }, { transform: 'translateY(0)' }],
      { duration: 1000, easing: 'linear' },
    );
    this.movement?.cancel();
    this.movement = moving;
    if (!moving) return;
    const hold = () => {
      // A movement that was cancelled for a newer one would begin anew if it were paused.
      if (this.movement !== moving) return;
      moving.pause();
      moving.currentTime = 900;
    };
    after(320, hold, signal);
  }
}
