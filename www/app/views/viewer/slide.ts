import { mediaBlobUrl, mediaUrl } from '#core/address';
import type { Grip, Point } from '#kit/fingers';
import { Framed, type Size } from '#kit/framed';
import { $, fill, h, html } from '#kit/html';
import { emptyState } from '#kit/states';
import { isFilm } from '#media/loop';
import { ease, hold } from './ease';
import { type VideoPlayer, videoPlayer } from './player';
import type { ViewerItem } from './screens';

const FARTHEST = 5;
const DOUBLE_TAP = 2.5;

/** A picture or video in the viewer. Pictures can be zoomed. */
export class Slide {
  readonly el = h(html`<div class="viewer-slide"></div>`);
  readonly player: VideoPlayer | null = null;
  private readonly framed = new Framed(() => ({ picture: this.size, frame: this.room, least: 1, most: FARTHEST }));

  constructor(
    readonly item: ViewerItem,
    layer: HTMLElement,
  ) {
    if (item.type === 'video' || (item.type === 'gif' && isFilm(item))) {
      this.player = videoPlayer(item, layer);
      this.el.append(this.player.el);
    } else this.showPicture();
  }

  private showPicture(): void {
    fill(this.el, html`<i class="spin"></i><img src="${mediaUrl(this.item.url)}" alt="Фото" draggable="false">`);
    const image = $<HTMLImageElement>('img', this.el)!;
    image.addEventListener('load', () => $('.spin', this.el)?.remove());
    const lost = () => fill(this.el, emptyState('image', 'Не удалось загрузить фото'));
    // `kit/mediafallback.ts` first tries to load a copy. An error of that copy is final.
    image.addEventListener('error', () => (/^(blob|data):/.test(image.src) ? lost() : void mediaBlobUrl(image.src).catch(lost)));
  }

  private get room(): Size {
    return { w: this.el.clientWidth, h: this.el.clientHeight };
  }

  /** The size of the whole picture on the stage. */
  private get size(): Size {
    const { room, item } = this;
    const image = $<HTMLImageElement>('img', this.el);
    const w = image?.naturalWidth || item.w || room.w;
    const h = image?.naturalHeight || item.h || room.h;
    const factor = Math.min(room.w / w, room.h / h);
    return { w: w * factor, h: h * factor };
  }

  /** Whether a point is on the picture. A video's controls fill the stage. */
  covers({ x, y }: Point): boolean {
    const { framed, size } = this;
    const within = (at: number, middle: number, length: number) => Math.abs(at - middle) <= (length * framed.scale) / 2;
    return !!this.player || (within(x, framed.x, size.w) && within(y, framed.y, size.h));
  }

  /** 1 when the whole picture is visible. */
  get zoom(): number {
    return this.framed.scale;
  }

  zoomTo(zoom: number, { at, eased }: { at?: Point; eased?: boolean } = {}): void {
    if (this.player) return;
    this.framed.zoomTo(zoom, at);
    this.draw(eased);
  }

  moveBy(x: number, y: number): void {
    this.framed.moveBy(x, y);
    this.draw();
  }

  take(grip: Grip): void {
    this.framed.take(grip);
  }

  follow(grip: Grip): void {
    this.framed.follow(grip);
    this.draw();
  }

  /** Zooms into the middle, or shows the whole picture again. */
  toggleZoom(): void {
    const wanted = this.zoom > 1 ? 1 : DOUBLE_TAP;
    Object.assign(this.framed, { scale: 1, x: 0, y: 0 });
    this.zoomTo(wanted, { eased: true });
  }

  private draw(eased = false): void {
    const image = $('img', this.el);
    if (!image) return;
    const { x, y, scale } = this.framed;
    const transform = scale > 1 ? `translate(${x}px, ${y}px) scale(${scale})` : '';
    if (eased) return ease(image, transform);
    hold(image);
    image.style.transform = transform;
  }

  /** Sets the position relative to the visible slide, which has 0. */
  stand(place: number): void {
    this.el.style.setProperty('--place', String(place));
    this.el.inert = place !== 0;
  }

  begin(): void {
    this.player?.start();
  }

  /** Resets the slide after another one was shown. */
  rest(): void {
    this.player?.rest();
    this.zoomTo(1);
  }

  remove(): void {
    this.player?.destroy();
    this.el.remove();
  }
}
