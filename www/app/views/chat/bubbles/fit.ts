export interface Box {
  width: number;
  height: number;
}

const [LEAST, TALLEST] = [140, 360];

/** The size at which a picture or video is shown. It is fixed before the file has loaded, so that rows don't jump. */
export function fit(w: number | undefined, h: number | undefined, widest: number): Box {
  if (!(Number(w) > 0 && Number(h) > 0)) return { width: widest, height: Math.round(widest * 0.75) };
  const shape = Number(h) / Number(w);
  let width = Math.min(widest, Number(w));
  let height = width * shape;
  if (height > TALLEST) [width, height] = [Math.max(LEAST, TALLEST / shape), TALLEST];
  if (width < LEAST) [width, height] = [LEAST, Math.min(TALLEST, LEAST * shape)];
  return { width: Math.round(width), height: Math.round(height) };
}
