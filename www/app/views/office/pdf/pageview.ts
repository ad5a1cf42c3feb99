import { $, h, html } from '#kit/html';
import { drawPage, type PdfPage } from '#office/pdf';
import { drawMarks, type Mark } from './marks';

/** A page on screen. Its element always exists, its drawing only near the visible part. */
export class PageView {
  readonly el: HTMLElement;
  /** In points. */
  readonly width: number;
  readonly height: number;
  readonly marks: Mark[] = [];
  /** The scale of the present drawing; 0 without one. */
  drawnAt = 0;
  private paper: HTMLCanvasElement | null = null;
  private layer: HTMLCanvasElement | null = null;

  constructor(
    readonly page: PdfPage,
    count: number,
  ) {
    ({ width: this.width, height: this.height } = page.getViewport({ scale: 1 }));
    this.el = h(html`
      <div class="pdf-page" style="--w:${this.width};--h:${this.height}">
        <small>${page.pageNumber} / ${count}</small>
      </div>`);
  }

  /** Draws the page. The old drawing stays until the new one is ready. */
  async draw(scale: number, signal: AbortSignal): Promise<void> {
    const canvas = h<HTMLCanvasElement>(html`<canvas role="img" aria-label="Страница ${this.page.pageNumber}"></canvas>`);
    try {
      await drawPage(this.page, canvas, scale, signal);
    } catch (error) {
      if (signal.aborted) return release(canvas);
      // Without the message, the page would look like an empty one.
      $('small', this.el)!.textContent = (error as Error).message;
    }
    release(this.paper);
    this.paper = canvas;
    this.drawnAt = scale;
    this.el.prepend(canvas);
    this.drawMarks();
  }

  /** Removes the drawing to free its memory. */
  free(): void {
    release(this.paper);
    release(this.layer);
    this.paper = this.layer = null;
    this.drawnAt = 0;
    this.page.cleanup();
  }

  /** Draws the marks, including the one that is being made. */
  drawMarks(made?: Mark): void {
    const { paper } = this;
    if (!paper || !(this.marks.length || made || this.layer)) return;
    const { width, height } = paper;
    this.layer ??= h<HTMLCanvasElement>(html`<canvas class="pdf-marks"></canvas>`);
    // Setting the size also clears the canvas, but allocates memory each time, which makes drawing stutter.
    if (this.layer.width === width && this.layer.height === height) this.layer.getContext('2d')!.clearRect(0, 0, width, height);
    else Object.assign(this.layer, { width, height });
    drawMarks(this.layer, made ? [...this.marks, made] : this.marks);
    if (paper.nextSibling !== this.layer) paper.after(this.layer);
  }
}

/** Setting the size to 0 frees the memory at once, not only with the next garbage collection. */
export function release(canvas: HTMLCanvasElement | null): void {
  if (!canvas) return;
  canvas.width = canvas.height = 0;
  canvas.remove();
}
