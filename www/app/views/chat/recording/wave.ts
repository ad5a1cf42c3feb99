import { loudnessOf } from '#media/recording/voice';

/** A new bar is added every `PACE` ms, `PITCH` pixels from the one before. */
const PACE = 50;
const PITCH = 4;

/** Draws the current volume, with the newest bar at the right edge, and passes each level to `onLevel`. */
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
    // Between two bars the wave moves by time, so that it is smooth at any frame rate.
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
