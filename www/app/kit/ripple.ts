/*
 * Shows a circle at the point where a control is pressed. Other pointers draw at once, but a touch
 * is held in `waiting` for 90 ms or until the finger lifts. Moving more than 6 units or scrolling
 * drops it.
 */
import { after } from '#core/async';
import { settings } from '#core/settings';
import { pointIn, pointOf } from './scale';

const PRESSABLE = '.btn, .item, .action, .chat-item, .qa, .ctx-menu button';

function draw(target: HTMLElement, event: PointerEvent): void {
  const size = Math.max(target.offsetWidth, target.offsetHeight);
  const { x, y } = pointIn(target, event);
  const circle = document.createElement('i');
  circle.className = 'ripple';
  // Centres the circle on the press: with size 200 and x = 30, `left` is -70.
  circle.style.cssText = `width:${size}px;height:${size}px;left:${x - size / 2}px;top:${y - size / 2}px`;
  target.append(circle);
  setTimeout(() => circle.remove(), 650);
}

/** A touch that may still become a scroll. */
let waiting: { event: PointerEvent; release(): void; cancel(): void } | null = null;

const cancel = (): void => waiting?.cancel();

function press(event: PointerEvent): void {
  cancel();
  const target = (event.target as Element).closest<HTMLElement>(PRESSABLE);
  if (!target || !settings.animations) return;
  if (event.pointerType !== 'touch') return draw(target, event);
  const release = () => {
    // Stops the timer and empties `waiting` first, so that lifting the finger later draws no
    // second circle.
    cancel();
    draw(target, event);
  };
  const stop = after(90, release);
  waiting = {
    event,
    release,
    cancel: () => {
      stop();
      waiting = null;
    },
  };
}

function move(event: PointerEvent): void {
  if (!waiting) return;
  const [from, to] = [pointOf(waiting.event), pointOf(event)];
  if (Math.hypot(to.x - from.x, to.y - from.y) > 6) cancel();
}

/**
 * Scroll events of inner elements do not bubble, so `document` hears them only while capturing.
 */
const early = { capture: true, passive: true };
document.addEventListener('pointerdown', press, early);
document.addEventListener('pointermove', move, early);
document.addEventListener('pointerup', () => waiting?.release(), early);
document.addEventListener('pointercancel', cancel, early);
document.addEventListener('scroll', cancel, early);
