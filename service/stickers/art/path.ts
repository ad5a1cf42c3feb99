export type Point = [x: number, y: number];

/** A path as Lottie stores it: its points, with the handles before and after each, relative to it. */
export interface Curve {
  v: Point[];
  i: Point[];
  o: Point[];
  /** Whether it is closed. */
  c: boolean;
}

/** How many numbers each command of an SVG path takes. */
const TAKES: Record<string, number> = { M: 2, L: 2, H: 1, V: 1, C: 6, S: 4, Q: 4, T: 2, Z: 0 };

/** Converts an SVG path. Arcs aren't supported: use `oval`. */
export function curvesOf(path: string): Curve[] {
  const curves: Curve[] = [];
  let at: Point = [0, 0];
  /** The last handle, relative to `at`, which smooth curves continue. */
  let handle: Point = [0, 0];
  const to = (point: Point, leave: Point = at, enter: Point = point) => {
    const { v, i, o } = curves[curves.length - 1];
    o[o.length - 1] = [leave[0] - at[0], leave[1] - at[1]];
    handle = [enter[0] - point[0], enter[1] - point[1]];
    v.push(point);
    i.push(handle);
    o.push([0, 0]);
    at = point;
  };
  for (const [, command, rest] of path.matchAll(/([a-z])([^a-z]*)/gi)) {
    const kind = command.toUpperCase();
    const numbers = rest.match(/-?(?:\d*\.\d+|\d+)/g)?.map(Number) ?? [];
    const curve = curves.at(-1);
    if (kind === 'Z' && curve) {
      curve.c = true;
      at = curve.v[0];
    }
    for (let first = 0; first < numbers.length; first += TAKES[kind]) {
      const [dx, dy] = command === kind ? [0, 0] : at;
      const given = numbers.slice(first, first + TAKES[kind]);
      const point = (n: number): Point => [given[2 * n] + dx, given[2 * n + 1] + dy];
      if (kind === 'M' && !first) {
        at = point(0);
        curves.push({ v: [at], i: [[0, 0]], o: [[0, 0]], c: false });
      } else if (kind === 'M' || kind === 'L') to(point(0));
      else if (kind === 'H') to([given[0] + dx, at[1]]);
      else if (kind === 'V') to([at[0], given[0] + dy]);
      else if (kind === 'C') to(point(2), point(0), point(1));
      else if (kind === 'S') to(point(1), [at[0] - handle[0], at[1] - handle[1]], point(0));
      else if (kind === 'Q' || kind === 'T') {
        const [[qx, qy], end] = kind === 'Q' ? [point(0), point(1)] : [[at[0] - handle[0] * 1.5, at[1] - handle[1] * 1.5], point(0)];
        const toward = ([x, y]: Point): Point => [x + ((qx - x) * 2) / 3, y + ((qy - y) * 2) / 3];
        to(end, toward(at), toward(end));
      }
    }
  }
  return curves;
}

/** The path of an ellipse. */
export function oval(x: number, y: number, rx: number, ry = rx): string {
  const [bx, by] = [rx, ry].map((radius) => Math.round(radius * 55.2) / 100);
  return (
    `M${x - rx} ${y}C${x - rx} ${y - by} ${x - bx} ${y - ry} ${x} ${y - ry}S${x + rx} ${y - by} ${x + rx} ${y}` +
    `S${x + bx} ${y + ry} ${x} ${y + ry}S${x - rx} ${y + by} ${x - rx} ${y}Z`
  );
}
