interface Pull {
  axis: 'x' | 'y';
  /** Whether a finger that comes down here may start the movement. */
  mayStart(x: number, target: Element): boolean;
  /** The finger has moved this far, in the window's pixels, never below 0. */
  follow(distance: number): void;
  /** The finger has left; 0 when the movement was broken off. */
  release(distance: number): void;
  signal: AbortSignal;
}

/** Lets a finger pull a layer to the right or down. Movements that go astray at their start are left to the browser. */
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
