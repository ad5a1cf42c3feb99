/*
 * Turns one character's outline, body and face position into a set of mood stickers. Small helpers
 * place eyes, mouths and brows relative to the middle of the face, and the moods combine these
 * parts with shared movements of the whole body. Tears and brows follow the face too, but the
 * sleep letters, the confetti and the rising shapes have fixed places in the box of 100.
 */
import type { Drawing, Part, Shape } from './drawing';
import { oval, type Point } from './path';

/** A character without a mood. */
interface Character {
  /** The outline, which gets the white border of a sticker. */
  outline: string;
  /** Its shapes, from back to front. */
  body: Shape[];
  /** The middle between the eyes, and their distance from there. */
  face: Point;
  /**
   * Half the distance between the eyes. With the default of 12 and a face at x 50, they lie at 38
   * and 62.
   */
  apart?: number;
  /**
   * Needs the form of # and six hex digits, since the animation reads two digits for each channel.
   */
  ink?: string;
}

/** Draws a character in all moods, each with its own animation. */
export function moodsOf({ outline, body, face: [x, y], apart = 12, ink = '#2b2024' }: Character): Record<string, [string, Drawing]> {
  /** A path that begins at this distance from the middle of the face. */
  const from = (dx: number, dy: number, rest: string): string => `M${x + dx} ${y + dy}${rest}`;
  // Moves the drawing to both sides but doesn't mirror it, which is why the slanted brows of angry
  // are written out one by one.
  const twice = (draw: (dx: number) => string): string => draw(-apart) + draw(apart);
  const line = (d: string, width = 3.4): Part => ({ shapes: [{ d, line: ink, width }] });

  // The body has to cover the outline, or the white beneath it shows inside the figure as well as
  // around it.
  const whole: Part = { shapes: [{ d: outline, fill: '#ffffff', line: '#ffffff', width: 9 }, ...body] };
  const blush: Part = { shapes: [{ d: twice((dx) => oval(x + dx * 1.6, y + 9, 4.4, 3)), fill: '#ff5a6e', opacity: 0.45 }] };
  // The fixed point is on the eye line, so a blink closes the eyes in place. The shut value is the
  // seventh of nine: frame 45 in a loop of 2 seconds, but frame 18 in angry, which lasts 0.8.
  const eyes: Part = {
    move: { about: [x, y], size: [1, 1, 1, 1, 1, 1, 0.1, 1, 1].map((height): Point => [1, height]) },
    shapes: [
      { d: twice((dx) => oval(x + dx, y, 4.4, 6)), fill: ink },
      { d: twice((dx) => oval(x + dx + 1.5, y - 2.4, 1.6)), fill: '#ffffff' },
    ],
  };
  const glad = line(twice((dx) => from(dx - 6, 2, 'q6-8 12 0')));
  const shut = line(twice((dx) => from(dx - 6, 0, 'q6 6 12 0')));
  const smile = line(from(-7, 11, 'q7 7 14 0'));
  const frown = line(from(-6, 15, 'q6-5 12 0'));
  const grin: Part = {
    shapes: [
      { d: from(-9, 9, 'h18c0 8-4 11-9 11s-9-3-9-11Z'), fill: '#5c1320' },
      { d: from(-5, 17, 'c3-3 7-3 10 0-3 3-7 3-10 0Z'), fill: '#ff7a7a' },
    ],
  };
  // The fixed point must match the centre of the oval, or the mouth would wander while it opens.
  const gasp: Part = { move: { about: [x, y + 14], size: [1, 1.25, 1] }, shapes: [{ d: oval(x, y + 14, 4, 5.4), fill: '#5c1320' }] };

  const heart = (hx: number, hy: number): string => `M${hx} ${hy + 7}c-8-5-9-9-7-12 2-3 5-3 7 1 2-4 5-4 7-1 2 3 1 7-7 12Z`;
  // Ends higher than it began, so it must be invisible by then to hide the jump back to the start.
  const rising = (d: string, fill: string, height: number): Part => ({ move: { y: [0, -height], seen: [1, 0] }, shapes: [{ d, fill }] });
  // The side is -1 or 1, which puts the piece around x 7 or 93. The fixed point lies near its
  // middle, so it spins in place while it falls.
  const falling = (side: number, fill: string): Part => ({
    move: { about: [50 + side * 43, 8], y: [0, 36, 72], turn: [0, 170, 340], seen: [1, 1, 0] },
    shapes: [{ d: `M${47 + side * 43} 5h6v7h-6Z`, fill }],
  });

  const foot: Point = [50, 94];
  const sway = { about: foot, turn: [0, 4, 0, -4, 0] };
  // The body stretches most at the two high points, 1.03 at 7 up and 1.02 at 4 up. A mood that
  // replaces y should keep five values to stay in step.
  const hop = { about: foot, y: [0, -7, 0, -4, 0], size: [1, 1.03, 1, 1.02, 1] };
  const breath = { about: foot, size: [1, [1.03, 0.97] as Point, 1] };

  return {
    hello: ['👋', { move: sway, parts: [whole, blush, eyes, smile] }],
    joy: ['😄', { move: hop, seconds: 1.2, parts: [whole, blush, glad, grin] }],
    love: [
      '😍',
      {
        move: sway,
        parts: [
          ...[whole, blush, grin],
          { move: { about: [x, y], size: [1, 1.2, 1, 1.2, 1] }, shapes: [{ d: twice((dx) => heart(x + dx, y)), fill: '#e5173f' }] },
          rising(heart(90, 22), '#ff4f79', 18),
        ],
      },
    ],
    sleep: [
      '😴',
      {
        move: breath,
        seconds: 3,
        parts: [
          ...[whole, shut, gasp],
          { move: { y: [0, -7, 0], seen: [1, 0.4, 1] }, shapes: [{ d: 'M82 16h9l-9 9h9', line: '#5b74ff', width: 3.6 }] },
          { move: { y: [0, -9, 0], seen: [1, 0.2, 1] }, shapes: [{ d: 'M94 0h6l-6 6h6', line: '#5b74ff', width: 2.8 }] },
        ],
      },
    ],
    sad: [
      '😢',
      {
        move: breath,
        parts: [
          ...[whole, eyes, frown],
          { move: { y: [0, 13], seen: [1, 0] }, shapes: [{ d: from(-apart, 8, 'c-4 5-5 9-2 11s7-1 6-5c0-2-2-4-4-6Z'), fill: '#4fb0ff' }] },
        ],
      },
    ],
    angry: [
      '😡',
      {
        move: { about: foot, x: [0, -2, 2, -2, 2, 0] },
        seconds: 0.8,
        parts: [whole, eyes, line(from(-apart - 7, -10, 'l12 5') + from(apart + 7, -10, 'l-12 5'), 3.8), frown],
      },
    ],
    wow: ['😮', { move: { ...hop, y: [0, -9, 0, 0, 0] }, parts: [whole, { ...eyes, move: { about: [x, y], size: [1, 1.3, 1] } }, gasp] }],
    party: [
      '🥳',
      {
        move: hop,
        seconds: 1.2,
        parts: [
          whole,
          blush,
          glad,
          grin,
          falling(-1, '#3fcf8e'),
          falling(1, '#ffd166'),
          rising('M8 30l3 6 6 3-6 3-3 6-3-6-6-3 6-3Z', '#9b7bff', 22),
        ],
      },
    ],
  };
}
