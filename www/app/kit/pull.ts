interface Pull {
  axis: 'x' | 'y';
  /** Whether a touch at this place may begin the gesture. */
  mayStart(x: number, target: Element): boolean;
  /** Called while the finger moves, with the distance in the window's pixels, at least 0. */
  follow(distance: number): void;
  /** Called when the finger leaves, with 0 when the gesture was cancelled. */
  release(distance: number): void;
  signal: AbortSignal;
}

/** Lets a finger pull a layer to the right or down. If it begins in another direction, the browser handles the gesture. */
export function pull(layer: HTMLElement, { axis, mayStart, follow, release, signal }: Pull): void {
  let start: { x: number; y: number } | null = null;
  let distance: number | null = null;

  const end = (reached: number | null) => {
    const pulled = distance !== null;
    start = distance = null;
    if (pulled) release(reached ?? 0);
  };
  const options = { passive: true, signal };

  layer.addEventListener(
    'touchstart',
    ({ touches, target }) => {
      end(0);
      const { clientX: x, clientY: y } = touches[0];
      if (touches.length === 1 && mayStart(x, target as Element)) start = { x, y };
    },
    options,
  );
  layer.addEventListener(
    'touchmove',
    ({ touches }) => {
      if (!start) return;
      const moved = { x: touches[0].clientX - start.x, y: touches[0].clientY - start.y };
      if (distance === null) {
        if (Math.abs(moved[axis === 'x' ? 'y' : 'x']) > 14) start = null;
        if (!start || moved[axis] <= 10) return;
      }
      distance = Math.max(0, moved[axis]);
      follow(distance);
    },
    options,
  );
  layer.addEventListener('touchend', () => end(distance), options);
  layer.addEventListener('touchcancel', () => end(0), options);
  signal.addEventListener('abort', () => end(0));
}
