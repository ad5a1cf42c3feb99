import { gzipSync } from 'node:zlib';
import { type Curve, curvesOf, type Point } from './path';

/** A path with its colours, in a box of 100 × 100. */
export interface Shape {
  d: string;
  /** A colour, or a gradient from top to bottom. */
  fill?: string | [top: string, bottom: string];
  line?: string;
  width?: number;
  opacity?: number;
}

/** An animation. Values are spread evenly over the loop; the last one equals the first. */
export interface Move {
  /** The fixed point. */
  about?: Point;
  turn?: number[];
  x?: number[];
  y?: number[];
  /** 1 is the original size. A pair is width and height. */
  size?: (number | Point)[];
  /** Opacity, from 0 to 1. */
  seen?: number[];
}

/** Shapes that move together. */
export interface Part {
  shapes: Shape[];
  move?: Move;
}

/** An animated picture: its parts from back to front, and a movement of the whole. */
export interface Drawing {
  parts: Part[];
  move?: Move;
  /** The length of the loop. */
  seconds?: number;
}

/** Space around the box for parts that reach out of it. */
const ROOM = 9;
const SIZE = 100 + 2 * ROOM;
const RATE = 30;

const pair = (size: number | Point): Point => (typeof size === 'number' ? [size, size] : size);

/** The first frame as an SVG. */
export function stillOf({ parts, move }: Drawing): string {
  const colours = new Map<string, string>();
  const paint = (fill: Shape['fill']): string => {
    if (!Array.isArray(fill)) return fill ?? 'none';
    const id = `c${fill.join('').replaceAll('#', '')}`;
    colours.set(
      id,
      `<linearGradient id="${id}" x2="0" y2="1"><stop stop-color="${fill[0]}"/><stop offset="1" stop-color="${fill[1]}"/></linearGradient>`,
    );
    return `url(#${id})`;
  };
  const shape = ({ d, fill, line, width = 3, opacity = 1 }: Shape) =>
    `<path d="${d}" fill="${paint(fill)}" opacity="${opacity}"${line ? ` stroke="${line}" stroke-width="${width}"` : ''}/>`;
  const placed = (inside: string, { about: [ax, ay] = [50, 50], turn = [0], x = [0], y = [0], size = [1], seen = [1] }: Move = {}) =>
    `<g opacity="${seen[0]}" transform="translate(${ax + x[0]} ${ay + y[0]}) rotate(${turn[0]}) scale(${pair(size[0])}) translate(${-ax} ${-ay})">${inside}</g>`;
  const drawn = placed(parts.map((part) => placed(part.shapes.map(shape).join(''), part.move)).join(''), move);
  return `<svg xmlns="http://www.w3.org/2000/svg" width="512" height="512" viewBox="${-ROOM} ${-ROOM} ${SIZE} ${SIZE}" stroke-linecap="round" stroke-linejoin="round"><defs>${[...colours.values()].join('')}</defs>${drawn}</svg>`;
}

/** The drawing as a gzipped Lottie animation. */
export function animationOf({ parts, move, seconds = 2 }: Drawing): Buffer {
  const end = seconds * RATE;
  const changing = <V>(values: V[], k: (value: V) => number | number[]) => {
    if (values.length < 2) return { a: 0, k: k(values[0]) };
    const ease = { i: { x: 0.6, y: 1 }, o: { x: 0.4, y: 0 } };
    return { a: 1, k: values.map((value, i) => ({ t: Math.round((i * end) / (values.length - 1)), s: [k(value)].flat(), ...ease })) };
  };
  const transform = ({ about = [50, 50], turn = [0], x = [0], y = [0], size = [1], seen = [1] }: Move = {}, shift = 0) => {
    const steps = Array.from({ length: Math.max(x.length, y.length) }, (_, i) => [x[i] ?? x[0], y[i] ?? y[0]]);
    return {
      a: { a: 0, k: about },
      p: changing(steps, ([dx, dy]) => [about[0] + dx + shift, about[1] + dy + shift]),
      r: changing(turn, (value) => value),
      s: changing(size, (value) => pair(value).map((side) => side * 100)),
      o: changing(seen, (value) => value * 100),
    };
  };
  const layer = { ip: 0, op: end, st: 0, bm: 0, sr: 1 };
  return gzipSync(
    JSON.stringify({
      v: '5.7.0',
      fr: RATE,
      ip: 0,
      op: end,
      w: SIZE,
      h: SIZE,
      ddd: 0,
      assets: [],
      // Lottie wants the front layer first. All layers have the last one, which is empty, as their parent.
      layers: [
        ...parts
          .map((part, i) => ({
            ...layer,
            ty: 4,
            ind: i + 2,
            parent: 1,
            ks: transform(part.move),
            shapes: part.shapes.map(group).reverse(),
          }))
          .reverse(),
        { ...layer, ty: 3, ind: 1, ks: transform(move, ROOM) },
      ],
    }),
  );
}

const unit = (colour: string): number[] => [1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16) / 255);
const fixed = (k: unknown) => ({ a: 0, k });
const STILL = { ty: 'tr', a: fixed([0, 0]), p: fixed([0, 0]), s: fixed([100, 100]), r: fixed(0) };

function group({ d, fill, line, width = 3, opacity = 1 }: Shape) {
  const curves = curvesOf(d);
  return {
    ty: 'gr',
    it: [
      ...curves.map((curve) => ({ ty: 'sh', ks: fixed(curve) })),
      ...(line ? [{ ty: 'st', c: fixed([...unit(line), 1]), o: fixed(100), w: fixed(width), lc: 2, lj: 2 }] : []),
      ...(Array.isArray(fill) ? [shading(fill, curves)] : fill ? [{ ty: 'fl', c: fixed([...unit(fill), 1]), o: fixed(100), r: 1 }] : []),
      { ...STILL, o: fixed(opacity * 100) },
    ],
  };
}

function shading([top, bottom]: [string, string], curves: Curve[]) {
  const heights = curves.flatMap(({ v }) => v.map(([, y]) => y));
  const [s, e] = [Math.min(...heights), Math.max(...heights)].map((y) => fixed([50, y]));
  return { ty: 'gf', t: 1, r: 1, o: fixed(100), s, e, g: { p: 2, k: fixed([0, ...unit(top), 1, ...unit(bottom)]) } };
}
