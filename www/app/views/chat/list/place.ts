import { after } from '#core/async';
import { animate, EASE } from '#kit/motion';
import type { ChatView } from '../view';

/** Less than so many pixels from the end, the list scrolls along with new messages. */
const NEAR = 160;

/** Less than so many pixels from the end counts as the end itself: the list stays there while its content grows. */
const END = 4;

/** Browsers without scroll anchoring (Safari) let a wheel scroll that is still running override a new `scrollTop`. */
const OVERRIDES = !CSS.supports('overflow-anchor', 'auto');

/** The place where the user reads. It stays on screen whatever changes in the list. */
export class ReadingPlace {
  /** The last row that begins above the lower edge of the visible part, and its offset in the content. */
  private at: { row: HTMLElement | null; y: number } = { row: null, y: 0 };
  /** The message that the user has jumped to. It holds the place in place of the last row in sight, until the user scrolls. */
  private target: HTMLElement | null = null;
  /** The height of the visible part when it was last measured. */
  private height = 0;
  private distance = { above: 0, below: 0 };
  private lastStep = 0;
  /** When the wheel last turned. */
  private wheeledAt = Number.NEGATIVE_INFINITY;
  /** Whether the next change of place is animated. */
  private gliding = false;
  private movement: Animation | null = null;
  private missed = 0;

  /** `distance.below` is 0 at first: the list begins at its end. */
  constructor(private readonly view: Pick<ChatView, 'list' | 'scroller' | 'signal'>) {}

  /** The row that holds the place: usually the last one in sight. */
  get row(): HTMLElement | null {
    return this.at.row;
  }

  /** The pixels above and below the visible part. */
  get above(): number {
    return this.distance.above;
  }

  get below(): number {
    return this.distance.below;
  }

  /** The length of the last scroll step, positive downwards. */
  get step(): number {
    return this.lastStep;
  }

  get nearEnd(): boolean {
    return this.below < NEAR;
  }

  /** How many messages of others have come while the user was reading further up. */
  get newBelow(): number {
    return this.missed;
  }

  miss(): void {
    this.missed++;
  }

  missNothing(): void {
    this.missed = 0;
  }

  /** Lets the list scroll along with the next message, if the user is close to the end. Returns whether it will. */
  followEnd(): boolean {
    if (!this.nearEnd) return false;
    this.target = null;
    this.distance.below = 0;
    this.gliding = false;
    return true;
  }

  /** Stops following the end: below a part of the history, the next page is about to load. */
  leaveEnd(): void {
    this.distance.below = Math.max(this.below, NEAR);
  }

  /** Scrolls to the end. A list without a size yet will begin there. */
  toEnd(smooth = false): void {
    this.target = null;
    this.distance.below = 0;
    this.gliding = smooth;
    this.settle();
  }

  /** Scrolls a row to the middle; of a row that is too high, the beginning shows. */
  toRow(row: HTMLElement): void {
    const { above } = this;
    this.scrollTo(this.yOf(row) - Math.max(0, this.view.scroller.clientHeight - row.offsetHeight) / 2);
    // The rows around it may still change their height, and this one must not move then.
    this.target = row;
    this.measure();
    this.glide(this.above - above);
  }

  /** After a jump has replaced the list's messages: the next movement comes from the side of the old ones. */
  enterFrom(side: 'above' | 'below'): void {
    this.distance.above = side === 'above' ? this.view.scroller.scrollHeight : 0;
  }

  /** Runs `change` and keeps the row being read at its place on screen. */
  hold(change: () => void): void {
    // The row that holds the place may be removed by the change: then another row in sight holds it.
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

  /** A row was replaced by its new version. */
  replace(old: HTMLElement, row: HTMLElement): void {
    if (this.row === old) this.at.row = row;
    if (this.target === old) this.target = row;
  }

  /** Follows scrolling and changes of size. `moved` runs after each. */
  watch(moved: () => void): void {
    const { scroller, list, signal } = this.view;
    scroller.addEventListener(
      'scroll',
      () => {
        // This event may come from `scrollTo` below: measuring again could take over a place that newer content has shifted.
        // During a resize the browser scrolls by itself, and `settle` is about to correct that.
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
    // `ResizeObserver` runs after layout and before painting, so the list is never seen at the wrong place.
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

  /** The last row that begins above `y` in the content. */
  private rowAt(y: number): HTMLElement | null {
    const rows = this.view.list.children as HTMLCollectionOf<HTMLElement>;
    let [low, high] = [0, rows.length - 1];
    // Usually the user reads at the end, and no search is needed.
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

  /** Sets the scroll position. In Safari, `overflow: hidden` first ends a wheel scroll that would override it. */
  private scrollTo(top: number): void {
    const { scroller } = this.view;
    if (OVERRIDES && performance.now() - this.wheeledAt < 500 && Math.abs(top - scroller.scrollTop) >= 1) {
      scroller.style.overflowY = 'hidden';
      void scroller.offsetHeight;
      scroller.style.overflowY = '';
    }
    scroller.scrollTop = top;
  }

  /** Scrolls the list back to the reading place after its size or the page's has changed. */
  private settle(): void {
    const { scroller } = this.view;
    const { above, below, height } = this;
    const { row, y } = this.at;
    // A hidden page has no height. Its place is kept until it shows again.
    if (!scroller.clientHeight) return;
    if (below < END) this.scrollTo(scroller.scrollHeight);
    // Measured from the lower edge, so that the on-screen keyboard and a growing text field push the messages up.
    else if (row?.isConnected) this.scrollTo(above + this.yOf(row) - y + height - scroller.clientHeight);
    this.measure();
    if (this.gliding) this.glide(this.above - above);
    this.gliding = false;
  }

  /**
   * The list is at its new place at once, and a transform makes it look as if it were still moving. So nothing can stop
   * the movement half-way, and it takes the same time over any distance.
   */
  private glide(distance: number): void {
    const { list, scroller, signal } = this.view;
    const most = scroller.clientHeight / 2;
    const from = Math.max(-most, Math.min(most, distance));
    if (!from) return;
    // When an animation ends, the browser is busy with it for some frames. So this one is paused when the movement is over, and never ends.
    const moving = animate(
      list,
      [{ transform: `translateY(${from}px)`, easing: EASE }, { transform: 'translateY(0)', offset: 0.28 }, { transform: 'translateY(0)' }],
      { duration: 1000, easing: 'linear' },
    );
    this.movement?.cancel();
    this.movement = moving;
    if (!moving) return;
    const hold = () => {
      // Pausing a cancelled animation would start it again.
      if (this.movement !== moving) return;
      moving.pause();
      moving.currentTime = 900;
    };
    after(320, hold, signal);
  }
}
