import { mediaUrl } from '#core/address';
import { after } from '#core/async';
import { $$ } from '#kit/html';
import { animate } from '#kit/motion';
import type { Slide } from './slide';

const MS = 250;

type Twin = HTMLImageElement | HTMLVideoElement;

const sizeOf = (twin: Twin): [w: number, h: number] =>
  twin instanceof HTMLVideoElement ? [twin.videoWidth, twin.videoHeight] : [twin.naturalWidth, twin.naturalHeight];

/** Whether the middle of an element is visible beneath the viewer. */
function isSeen(element: HTMLElement, layer: HTMLElement): boolean {
  const { left, top, width, height } = element.getBoundingClientRect();
  const above = document.elementsFromPoint(left + width / 2, top + height / 2).find((one) => !layer.contains(one));
  return !!width && !!above && !!element.parentElement?.contains(above);
}

/** The element on the page that shows the same file. One that hasn't loaded has no size to start from. */
function twinOf({ item }: Slide, layer: HTMLElement): Twin | undefined {
  const address = mediaUrl(item.url);
  const found = $$<Twin>('img, video').filter(({ src }) => src.replace(/#.*/, '') === address);
  return found.findLast((one) => !layer.contains(one) && sizeOf(one)[0] && isSeen(one, layer));
}

/** The transform that moves a slide to the place of its twin. */
function wayTo(twin: Twin, layer: HTMLElement): string {
  const window = layer.getBoundingClientRect();
  const { left, top, width, height } = twin.getBoundingClientRect();
  const [w, h] = sizeOf(twin);
  const fits = Math.min(window.width / w, window.height / h);
  const x = (left + width / 2 - window.left) / window.width - 0.5;
  const y = (top + height / 2 - window.top) / window.height - 0.5;
  return `translate(${x * 100}%, ${y * 100}%) scale(${Math.min(width / w, height / h) / fits})`;
}

/** Pictures grow from their place on the page and return there. Until then, that place is empty. */
export class Flights {
  private empty?: Twin;

  constructor(
    private readonly layer: HTMLElement,
    private readonly signal: AbortSignal,
  ) {}

  /** Another slide is shown. */
  take(slide: Slide): void {
    after(MS, () => this.leaveEmpty(twinOf(slide, this.layer)), this.signal);
  }

  private leaveEmpty(twin?: Twin): void {
    this.empty?.style.removeProperty('visibility');
    this.empty = twin;
    twin?.style.setProperty('visibility', 'hidden');
  }

  flyIn(slide: Slide): void {
    const { layer } = this;
    const twin = twinOf(slide, layer);
    const flies = twin && animate(slide.el, [{ transform: wayTo(twin, layer) }, {}], { duration: MS });
    layer.classList.toggle('flying', !!flies);
  }

  /** Moves the picture back to its place on the page. */
  flyOut(slide: Slide): void {
    const { layer } = this;
    const twin = twinOf(slide, layer);
    slide.zoomTo(1, { eased: true });
    const flies = twin && animate(slide.el, [{}, { transform: wayTo(twin, layer) }], { duration: MS, fill: 'forwards' });
    layer.classList.toggle('flying', !!flies);
    if (!flies) this.land();
  }

  /** Focuses the button that shows this picture on the page. The one that had the focus before may have been replaced. */
  takeFocus(slide: Slide): void {
    const at = document.activeElement;
    if (at !== document.body && !this.layer.contains(at)) return;
    twinOf(slide, this.layer)?.closest<HTMLElement>('button')?.focus({ preventScroll: true });
  }

  land(): void {
    this.leaveEmpty();
  }
}
