import { onFingers, type Point } from '#kit/fingers';

/** The distance to the sides, and the free space below, in px. */
const EDGE = 16;
const BELOW = 140;

/** Lets the user drag a small picture. When released, it slides to the nearer side. */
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
      // Another finger was put down or lifted, so the centre of the touch has jumped.
      if (fingers !== held) grip = { x: at.x - x, y: at.y - y };
      held = fingers;
      picture.classList.toggle('held', !!held);
      if (held) put(grip.x + x, grip.y + y);
      else settle();
    },
    { signal, mayHold: (target) => picture.contains(target) },
  );
  // The window was resized, or the picture shows again.
  const watcher = new ResizeObserver(settle);
  for (const element of [picture, room]) watcher.observe(element);
  signal.addEventListener('abort', () => watcher.disconnect());
}
