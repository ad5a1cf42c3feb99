import { Framed, type Size } from '#kit/framed';
import type { Cropped } from './screens';

/** The margin around the frame, in pixels. */
const MARGIN = 24;
const FARTHEST = 4;

/** A picture behind a frame. It can be moved, zoomed and turned in steps of 90°. The result is what the frame shows. */
export class Crop {
  readonly place = new Framed(() => ({ picture: this.turned, frame: this.frame, least: this.least, most: this.least * FARTHEST }));
  private frame: Size = { w: 1, h: 1 };
  private stage: Size = { w: 1, h: 1 };
  private turns = 0;

  constructor(
    private readonly image: HTMLImageElement,
    private readonly preview: CanvasImageSource,
    private readonly aspect: number,
    private readonly round: boolean,
  ) {
    this.place.scale = 0;
  }

  /** The picture's size after turning. */
  private get turned(): Size {
    const { naturalWidth: w, naturalHeight: h } = this.image;
    return this.turns % 2 ? { w: h, h: w } : { w, h };
  }

  /** The scale at which the picture just fills the frame. */
  private get least(): number {
    return Math.max(this.frame.w / this.turned.w, this.frame.h / this.turned.h);
  }

  /** The zoom from 0 to 1. */
  get zoom(): number {
    return Math.log(this.place.scale / this.least) / Math.log(FARTHEST);
  }

  set zoom(zoom: number) {
    this.place.zoomTo(this.least * FARTHEST ** zoom);
  }

  /** Fits the frame into a stage of this size. */
  layOut(w: number, h: number): void {
    this.stage = { w, h };
    const width = Math.max(1, Math.min(w - 2 * MARGIN, (h - 2 * MARGIN) * this.aspect));
    this.frame = { w: width, h: width / this.aspect };
    this.place.scale = Math.max(this.place.scale, this.least);
    this.place.settle();
  }

  turn(): void {
    this.turns = (this.turns + 1) % 4;
    this.reset();
  }

  reset(): void {
    Object.assign(this.place, { scale: this.least, x: 0, y: 0 });
  }

  /** Draws the picture around the centre of a canvas. `unit` is the number of its pixels for one pixel of the stage. */
  private paint(pen: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D, source: CanvasImageSource, unit: number): void {
    const { width, height } = pen.canvas;
    const { x, y, scale } = this.place;
    const w = this.image.naturalWidth * scale * unit;
    const h = this.image.naturalHeight * scale * unit;
    pen.fillStyle = '#000';
    pen.fillRect(0, 0, width, height);
    pen.save();
    pen.translate(width / 2 + x * unit, height / 2 + y * unit);
    pen.rotate((this.turns * Math.PI) / 2);
    pen.imageSmoothingQuality = 'high';
    pen.drawImage(source, -w / 2, -h / 2, w, h);
    pen.restore();
  }

  /** Draws the picture and the frame. */
  draw(canvas: HTMLCanvasElement): void {
    const { w, h } = this.stage;
    const unit = Math.min(2, devicePixelRatio || 1);
    const [width, height] = [Math.round(w * unit), Math.round(h * unit)];
    // Setting the size clears the canvas, even if it is the same.
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
    const pen = canvas.getContext('2d', { alpha: false })!;
    this.paint(pen, this.preview, unit);
    pen.save();
    pen.scale(unit, unit);
    this.drawFrame(pen);
    pen.restore();
  }

  private drawFrame(pen: CanvasRenderingContext2D): void {
    const { stage, frame, round } = this;
    const [left, top] = [(stage.w - frame.w) / 2, (stage.h - frame.h) / 2];
    const edge = new Path2D();
    if (round) edge.arc(stage.w / 2, stage.h / 2, frame.w / 2, 0, 2 * Math.PI);
    else edge.rect(left, top, frame.w, frame.h);
    const around = new Path2D(edge);
    around.rect(0, 0, stage.w, stage.h);
    pen.fillStyle = 'rgba(0,0,0,.62)';
    pen.fill(around, 'evenodd');
    pen.strokeStyle = 'rgba(255,255,255,.85)';
    pen.lineWidth = 1.5;
    pen.stroke(edge);
    if (round) return;
    pen.fillStyle = 'rgba(255,255,255,.25)';
    for (const third of [1 / 3, 2 / 3]) {
      pen.fillRect(left + frame.w * third, top, 1, frame.h);
      pen.fillRect(left, top + frame.h * third, frame.w, 1);
    }
  }

  /** The part inside the frame, from the original file. */
  async cut(width: number): Promise<Cropped> {
    const height = Math.round(width / this.aspect);
    const canvas = new OffscreenCanvas(width, height);
    this.paint(canvas.getContext('2d')!, this.image, width / this.frame.w);
    return { blob: await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 }), w: width, h: height };
  }
}
