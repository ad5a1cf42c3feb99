import { loudnessOf } from '#media/recording/voice';

/** How often a bar is added, in ms, and how far it is from the one before, in pixels. */
const PACE = 50;
const PITCH = 4;

/** Draws how loud one speaks right now, the newest bar at the right edge, and tells each level. */
export function drawWave(canvas: HTMLCanvasElement, analyser: AnalyserNode, onLevel: (level: number) => void, signal: AbortSignal): void {
  const pen = canvas.getContext('2d')!;
  const ratio = Math.min(2, devicePixelRatio);
  let levels: number[] = [];
  let addedAt = performance.now();

  const draw = (now: number) => {
    if (signal.aborted) return;
    requestAnimationFrame(draw);
    if (canvas.closest('.paused')) {
      addedAt = now;
      return;
    }
    const [width, height] = [canvas.clientWidth, canvas.clientHeight].map((side) => Math.round(side * ratio));
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
    if (now - addedAt >= PACE) {
      addedAt = now;
      const level = Math.min(1, loudnessOf(analyser) * 4);
      onLevel(level);
      levels = [...levels, level].slice(-Math.ceil(width / (PITCH * ratio)) - 1);
    }
    // Between two bars the wave moves by time, so it is even at any rate of frames.
    const moved = Math.min(1, (now - addedAt) / PACE) * PITCH * ratio;
    pen.clearRect(0, 0, width, height);
    pen.fillStyle = getComputedStyle(canvas).color;
    for (const [i, level] of levels.toReversed().entries()) {
      const tall = Math.max(2 * ratio, level * height);
      pen.fillRect(width - i * PITCH * ratio - moved, (height - tall) / 2, 2 * ratio, tall);
    }
  };
  requestAnimationFrame(draw);
}
