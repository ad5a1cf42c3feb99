import { after } from '#core/async';
import { fromCentre, type Grip, onFingers, type Point } from '#kit/fingers';
import { $ } from '#kit/html';
import { ease, hold } from './ease';
import type { Strip } from './strip';

/**
 * Distances in pixels: up to `TREMBLE` a movement counts as a tap, beyond `CLOSES` it closes the viewer, beyond
 * `PAGES` it changes the slide.
 */
const TREMBLE = 8;
const CLOSES = 120;
const PAGES = 80;
const DOUBLE_MS = 280;
const SINGLE_MS = 290;

/** The present gesture. It doesn't change until the last finger is lifted. */
type Doing = 'zoom' | 'pull' | 'page' | 'nothing';

/** Handles touch and mouse on the stage. */
export function onStage(layer: HTMLElement, strip: Strip, close: () => void, signal: AbortSignal): void {
  const stage = $('.viewer-stage', layer)!;
  const ground = $('.viewer-ground', layer)!;
  let doing: Doing | null = null;
  let start: Grip;
  let last: Grip = { fingers: 0, x: 0, y: 0, span: 0 };
  let byMouse = false;

  const pull = (y: number) => {
    const { el } = strip.slide;
    hold(el);
    el.style.transform = `translateY(${y}px) scale(${1 - Math.min(0.3, Math.abs(y) / 1200)})`;
    ground.style.setProperty('--ground', String(1 - Math.min(0.7, Math.abs(y) / 500)));
  };
  const letGo = () => {
    if (doing === 'page') strip.drop();
    if (doing === 'pull') ease(strip.slide.el, '');
    ground.style.removeProperty('--ground');
  };

  const decide = (x: number, y: number): Doing => {
    if (strip.slide.zoom > 1) return 'zoom';
    if (byMouse) return 'nothing';
    if (Math.abs(y) > Math.abs(x)) return 'pull';
    return strip.single ? 'nothing' : 'page';
  };

  const move = (grip: Grip, { pointerId }: PointerEvent) => {
    const [x, y] = [grip.x - start.x, grip.y - start.y];
    if (!doing) {
      if (Math.max(Math.abs(x), Math.abs(y)) <= TREMBLE) return;
      doing = decide(x, y);
      // The gesture goes on when the mouse leaves the window.
      if (doing !== 'nothing') stage.setPointerCapture(pointerId);
    }
    if (doing === 'pull') pull(y);
    if (doing === 'page') strip.drag(x);
    if (doing === 'zoom') strip.slide.follow(grip);
  };

  const end = (event: PointerEvent) => {
    const [x, y] = [last.x - start.x, last.y - start.y];
    const done = event.type === 'pointerup';
    if (!doing && done) tap(event);
    if (doing === 'pull' && done && Math.abs(y) > CLOSES) return close();
    if (doing === 'page' && done && Math.abs(x) > PAGES && strip.step(-Math.sign(x))) return;
    letGo();
  };

  onFingers(
    stage,
    (grip, event) => {
      if (grip.fingers === last.fingers) move(grip, event);
      else if (!grip.fingers) end(event);
      else {
        if (!last.fingers) {
          doing = null;
          start = grip;
          byMouse = event.pointerType === 'mouse';
        } else if (doing !== 'zoom') {
          // With a second finger, any gesture becomes a zoom.
          letGo();
          doing = strip.slide.player ? 'nothing' : 'zoom';
        }
        strip.slide.take(grip);
      }
      // A picture that is almost at its normal size returns to it.
      if (grip.fingers < last.fingers && last.fingers > 1 && strip.slide.zoom <= 1.02) strip.slide.zoomTo(1);
      last = grip.fingers ? grip : { ...last, fingers: 0 };
    },
    { signal, mayHold: (target) => !target.closest('.player-bar > *') },
  );

  /** Until then, a tap is the second half of a double tap on what opened the viewer. */
  const spare = performance.now() + 500;
  let tapped = Number.NEGATIVE_INFINITY;
  let forget = () => {};
  const tap = ({ timeStamp, target }: PointerEvent) => {
    if (timeStamp < spare) return;
    const at = { x: last.x, y: last.y };
    if (byMouse) {
      if (!strip.slide.covers(at) && !(target as Element).closest('button')) close();
      return;
    }
    forget();
    const double = timeStamp - tapped < DOUBLE_MS;
    tapped = double ? Number.NEGATIVE_INFINITY : timeStamp;
    if (double) doubleTap(at);
    else forget = after(SINGLE_MS, () => singleTap(at), signal);
  };
  const singleTap = (at: Point) => {
    const { slide } = strip;
    if (slide.player) slide.player.toggleUi();
    else if (slide.covers(at)) layer.classList.toggle('bare');
    else close();
  };
  const doubleTap = ({ x }: Point) => {
    const { slide } = strip;
    const third = stage.clientWidth / 6;
    if (slide.player) slide.player.doubleTap(x < -third ? -10 : x > third ? 10 : 0);
    else slide.toggleZoom();
  };

  // Touches also cause `dblclick`, but their double taps are handled above.
  stage.addEventListener('dblclick', ({ timeStamp }) => byMouse && timeStamp > spare && strip.slide.toggleZoom(), { signal });
  stage.addEventListener(
    'wheel',
    (event) => {
      event.preventDefault();
      // Pinching on a touchpad arrives as a wheel event with Ctrl, in small steps.
      const step = event.ctrlKey ? 0.01 : 0.002;
      strip.slide.zoomTo(strip.slide.zoom * Math.exp(-step * event.deltaY), { at: fromCentre(stage, event) });
    },
    { signal, passive: false },
  );
  addEventListener('resize', () => strip.slide.moveBy(0, 0), { signal });
}
