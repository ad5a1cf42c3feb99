import { h, html } from '#kit/html';
import type { PageView } from './pageview';

const SMALLEST = 0.5;
const LARGEST = 3;
/** The horizontal space around the pages, as in `pdf.css`. */
const MARGINS = 16;

/** The column of pages. Only pages near the visible part are drawn, one after another, beginning with the nearest. */
export class Column {
  readonly el = h(html`<div class="pdf-pages"></div>`);
  /** 0 until the column has a size. */
  zoom = 0;
  /** Called when the zoom has changed. */
  onZoom = (): void => {};
  /** The zoom at which the widest page fits. It is used until the user chooses another. */
  private fitting = 1;
  private chosen = false;
  /** Pixels for each point. */
  private scale = 0;
  private readonly near = new Set<PageView>();
  private busy = false;

  constructor(
    /** The element that scrolls the column. */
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
      // Also one window height above and below.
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

  /** Fits the pages into the window. They are enlarged only in wide windows. */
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

  /** Changes the zoom and keeps the point (x, y) of the window in its place. Until `sharpen`, the old drawings are only scaled. */
  zoomTo(zoom: number, x: number, y: number): void {
    const { el } = this.nearest(y, this.near) ?? this.pages[0];
    const before = el.getBoundingClientRect();
    this.chosen = true;
    this.setZoom(Math.min(LARGEST, Math.max(Math.min(SMALLEST, this.fitting), zoom)));
    const after = el.getBoundingClientRect();
    const growth = after.width / before.width;
    this.body.scrollBy(after.left - x + (x - before.left) * growth, after.top - y + (y - before.top) * growth);
  }

  /** Draws the pages again for the present zoom. */
  sharpen(): void {
    this.scale = this.zoom * (devicePixelRatio || 1);
    void this.draw();
  }

  pageOf(target: EventTarget | null): PageView | undefined {
    return this.pages.find(({ el }) => el.contains(target as Node));
  }

  /**
   * Draws all pages near the visible part. A drawing that has begun isn't cancelled: the renderer doesn't stop at once,
   * and in fast scrolling the cancelled ones would fill the memory.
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
