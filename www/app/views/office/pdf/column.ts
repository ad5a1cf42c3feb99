import { h, html } from '#kit/html';
import type { PageView } from './pageview';

const SMALLEST = 0.5;
const LARGEST = 3;

/** The pages beneath each other. Only those near the eye are drawn, one after another, and the nearest comes first. */
export class Column {
  readonly el = h(html`<div class="pdf-pages"></div>`);
  zoom = innerWidth < 700 ? 1 : 1.4;
  private readonly near = new Set<PageView>();
  private busy = false;

  constructor(
    /** What scrolls the column. */
    private readonly body: HTMLElement,
    readonly pages: readonly PageView[],
    private readonly signal: AbortSignal,
  ) {
    this.el.style.setProperty('--zoom', String(this.zoom));
    this.el.append(...pages.map(({ el }) => el));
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
      for (const page of this.near) page.free();
      this.near.clear();
    });
  }

  /** Changes the zoom by a step. What stands in the middle of the window stays there. */
  zoomBy(step: number): void {
    const { body } = this;
    const middle = (scrolled: number, seen: number, whole: number) => (scrolled + seen / 2) / whole;
    const x = middle(body.scrollLeft, body.clientWidth, body.scrollWidth);
    const y = middle(body.scrollTop, body.clientHeight, body.scrollHeight);
    this.zoom = Math.min(LARGEST, Math.max(SMALLEST, Math.round((this.zoom + step) * 10) / 10));
    this.el.style.setProperty('--zoom', String(this.zoom));
    body.scrollTo(x * body.scrollWidth - body.clientWidth / 2, y * body.scrollHeight - body.clientHeight / 2);
    void this.draw();
  }

  pageOf(target: EventTarget | null): PageView | undefined {
    return this.pages.find(({ el }) => el.contains(target as Node));
  }

  private get scale(): number {
    return this.zoom * (devicePixelRatio || 1);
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
    const { top, bottom } = this.body.getBoundingClientRect();
    const middle = (top + bottom) / 2;
    const away = ({ el }: PageView) => {
      const place = el.getBoundingClientRect();
      return Math.max(place.top - middle, middle - place.bottom);
    };
    const waiting = [...this.near].filter(({ drawnAt }) => drawnAt !== this.scale);
    return waiting.sort((a, b) => away(a) - away(b))[0];
  }
}
