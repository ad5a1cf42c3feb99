import { h, html } from '#kit/html';
import type { PageView } from './pageview';

const SMALLEST = 0.5;
const LARGEST = 3;
/** Beside the pages, together: see pdf.css. */
const MARGINS = 16;

/** The pages beneath each other. Only those near the eye are drawn, one after another, and the nearest comes first. */
export class Column {
  readonly el = h(html`<div class="pdf-pages"></div>`);
  /** 0 until the column knows its room. */
  zoom = 0;
  /** Hears of every change of the size. */
  onZoom = (): void => {};
  /** The size at which the widest page has room; the pages keep it until the user chooses another. */
  private fitting = 1;
  private chosen = false;
  /** The pixels of a point. */
  private scale = 0;
  private readonly near = new Set<PageView>();
  private busy = false;

  constructor(
    /** What scrolls the column. */
    readonly body: HTMLElement,
    readonly pages: readonly PageView[],
    private readonly signal: AbortSignal,
  ) {
    this.el.append(...pages.map(({ el }) => el));
    this.fit();
    const room = new ResizeObserver(() => this.fit());
    room.observe(body);
    const views = new Map(pages.map((page) => [page.el as Element, page]));
    const observer = new IntersectionObserver(
      (entries) => {
        for (const { target, isIntersecting } of entries) {
          const page = views.get(target)!;
          if (isIntersecting) this.near.add(page);
          else if (this.near.delete(page)) page.free();
        }
        void this.draw();
      },
      // A window's height above and below.
      { root: body, rootMargin: '100%' },
    );
    for (const { el } of pages) observer.observe(el);
    signal.addEventListener('abort', () => {
      observer.disconnect();
      room.disconnect();
      for (const page of this.near) page.free();
      this.near.clear();
    });
  }

  /** Larger than on paper they are only where there is room for it. */
  private fit(): void {
    const widest = this.pages.reduce((most, { width }) => Math.max(most, width), 1);
    const free = Math.floor(((this.body.clientWidth - MARGINS) / widest) * 100) / 100;
    this.fitting = Math.min(free, innerWidth < 700 ? 1 : 1.4);
    if (this.chosen || this.zoom === this.fitting || free <= 0) return;
    this.setZoom(this.fitting);
    this.sharpen();
  }

  private setZoom(zoom: number): void {
    this.zoom = zoom;
    this.el.style.setProperty('--zoom', String(zoom));
    this.onZoom();
  }

  /** Changes the size of the pages, whose drawings only stretch until `sharpen`. What lies at this point of the window stays there. */
  zoomTo(zoom: number, x: number, y: number): void {
    const { el } = this.nearest(y, this.near) ?? this.pages[0];
    const before = el.getBoundingClientRect();
    this.chosen = true;
    this.setZoom(Math.min(LARGEST, Math.max(Math.min(SMALLEST, this.fitting), zoom)));
    const after = el.getBoundingClientRect();
    const growth = after.width / before.width;
    this.body.scrollBy(after.left - x + (x - before.left) * growth, after.top - y + (y - before.top) * growth);
  }

  /** Draws the pages anew for the size that they have now. */
  sharpen(): void {
    this.scale = this.zoom * (devicePixelRatio || 1);
    void this.draw();
  }

  pageOf(target: EventTarget | null): PageView | undefined {
    return this.pages.find(({ el }) => el.contains(target as Node));
  }

  /**
   * A drawing that has begun goes on when its page leaves: the renderer wouldn't stop at once, and the pages that fly past would
   * pile up in its memory.
   */
  private async draw(): Promise<void> {
    if (this.busy) return;
    this.busy = true;
    for (let page = this.next(); page; page = this.next()) {
      await page.draw(this.scale, this.signal);
      if (!this.near.has(page)) page.free();
    }
    this.busy = false;
  }

  private next(): PageView | undefined {
    const { top, height } = this.body.getBoundingClientRect();
    const waiting = [...this.near].filter(({ drawnAt }) => drawnAt !== this.scale);
    return this.nearest(top + height / 2, waiting);
  }

  private nearest(y: number, pages: Iterable<PageView>): PageView | undefined {
    const away = ({ el }: PageView) => {
      const { top, bottom } = el.getBoundingClientRect();
      return Math.max(top - y, y - bottom);
    };
    return [...pages].sort((a, b) => away(a) - away(b))[0];
  }
}
