import { onFingers, type Point } from '#kit/fingers';

/** How far from the edges it comes to rest, and what stays free below, in px. */
const EDGE = 16;
const BELOW = 140;

/** Lets the user move a small picture out of the way. Let go, it slides to the nearer side. */
export function movable(picture: HTMLElement, room: HTMLElement, signal: AbortSignal): void {
  let at: Point = { x: 0, y: 0 };
  let held = 0;
  let grip: Point = at;
  const put = (x: number, y: number) => {
    at = { x, y };
    picture.style.translate = `${x}px ${y}px`;
  };
  const settle = () => {
    const { offsetLeft, offsetTop, offsetWidth, offsetHeight } = picture;
    if (!offsetWidth || held) return;
    const left = offsetLeft + at.x + offsetWidth / 2 < room.clientWidth / 2;
    const x = left ? EDGE : room.clientWidth - EDGE - offsetWidth;
    const lowest = room.clientHeight - BELOW - offsetHeight;
    put(x - offsetLeft, Math.max(0, Math.min(at.y, lowest - offsetTop)));
  };
  onFingers(
    room,
    ({ fingers, x, y }) => {
      // A finger has come or gone: the picture is held at another place from here on.
      if (fingers !== held) grip = { x: at.x - x, y: at.y - y };
      held = fingers;
      picture.classList.toggle('held', !!held);
      if (held) put(grip.x + x, grip.y + y);
      else settle();
    },
    { signal, mayHold: (target) => picture.contains(target) },
  );
  // After a turn of the window, or once the picture is back, it is put to its side again.
  const watcher = new ResizeObserver(settle);
  for (const element of [picture, room]) watcher.observe(element);
  signal.addEventListener('abort', () => watcher.disconnect());
}
