/*
 * Draws the spark's stickers from a flame body and a choice of eyes and mouths, all at fixed
 * places around a face whose eyes are level at y 60. Each mood stacks the body first, then the
 * face, then extras such as a hat, tears or glasses. Movements nest: a part's own movement runs
 * inside that of the whole, so the waving arm also sways with the body.
 */
import type { Drawing, Part, Shape } from './drawing';
import { oval } from './path';

/** The spark Уголёк. */

const FLAME = 'M51 4c3 15 13 20 22 31 8 9 12 17 11 28-1 19-15 32-34 32S17 82 16 63c0-13 7-20 13-28 3 5 5 8 9 10 1-14 5-29 13-41Z';
const INK = '#2b1204';
const TONGUE = '#ff7a7a';

/**
 * Has no fill, so an open curve stays a bare line and its inside isn't painted.
 */
const ink = (d: string, width = 3.4): Shape => ({ d, line: INK, width });

/**
 * A function because the cheeks vary: their radius is 4.5 by default and 7 in shy. The white flame
 * must come first, as its wide line forms the border behind the coloured one. The pale inner flame
 * and the cheeks are partly transparent, so the gradient shows through.
 */
const body = (blush = 4.5): Part => ({
  shapes: [
    { d: FLAME, fill: '#ffffff', line: '#ffffff', width: 9 },
    { d: FLAME, fill: ['#ffb52e', '#ff5a1f'] },
    { d: 'M50 46c4 8 22 14 22 28 0 12-10 18-22 18s-22-6-22-18c0-14 18-20 22-28Z', fill: '#ffe08a', opacity: 0.62 },
    { d: oval(29, 69, blush), fill: '#ff4d3d', opacity: 0.4 },
    { d: oval(71, 69, blush), fill: '#ff4d3d', opacity: 0.4 },
  ],
});

/**
 * The run of ones keeps the eyes open for most of the loop. The timing stretches with the loop:
 * the eyes are shut at frame 45 of 60 in hi, and at frame 68 of 90 in think.
 */
const BLINK = [1, 1, 1, 1, 1, 1, 0.1, 1, 1].map((height): [number, number] => [1, height]);
/**
 * The white glints are in the same part as the pupils, so they are squeezed with them. In wow the
 * movement is replaced, and the eyes widen instead of blinking.
 */
const open: Part = {
  move: { about: [50, 60], size: BLINK },
  shapes: [
    { d: oval(39, 60, 4.6, 6.4) + oval(61, 60, 4.6, 6.4), fill: INK },
    { d: oval(40.6, 57.4, 1.7) + oval(62.6, 57.4, 1.7), fill: '#ffffff' },
  ],
};
/**
 * Each arc is 12 wide and centred on x 39 or 61, where the open eyes are.
 */
const laughing: Part = { shapes: [ink('M33 62q6-8 12 0M55 62q6-8 12 0')] };
const closed: Part = { shapes: [ink('M33 60q6 6 12 0M55 60q6 6 12 0')] };

const smile: Part = { shapes: [ink('M42 71q8 8 16 0')] };
const frown: Part = { shapes: [ink('M43 75q7-5 14 0')] };
/**
 * The tongue comes second to lie over the mouth, and stays within its lower edge at y 82.
 */
const grin: Part = {
  shapes: [
    { d: 'M39 69h22c0 9-5 13-11 13s-11-4-11-13Z', fill: '#5c1308' },
    { d: 'M44 79c3-3 9-3 12 0-3 4-9 4-12 0Z', fill: TONGUE },
  ],
};
const gasp: Part = { move: { about: [50, 75], size: [1, 1.25, 1] }, shapes: [{ d: oval(50, 75, 5, 6.5), fill: '#5c1308' }] };

/**
 * The fixed point is near the foot of the flame, so the tip swings widest. The cast keeps the pair
 * a tuple; without it the type would widen to a list of numbers, which a movement doesn't accept.
 */
const sway = { about: [50, 92] as [number, number], turn: [0, 3, 0, -3, 0] };
const hop = { about: [50, 92] as [number, number], y: [0, -7, 0, -4, 0], size: [1, 1.03, 1, 1.02, 1] };

/**
 * Starts and ends at the lower tip, 8 below the given point. It begins with an absolute move, so
 * two hearts can be joined into one path.
 */
const heart = (x: number, y: number): string => `M${x} ${y + 8}c-9-6-10-10-8-13 2-3 6-3 8 1 2-4 6-4 8-1 2 3 1 7-8 13Z`;
/**
 * Draws a Z from its top left corner: 74, 22 with size 10 goes to 84, 22, then 74, 32, then 84,
 * 32.
 */
const letter = (x: number, y: number, size: number): string => `M${x} ${y}h${size}l${-size} ${size}h${size}`;

/**
 * Repeated values make a pause. The glasses in cool have seven values over 60 frames: they rise
 * from frame 10 to 20, stay up until 30 and are down again at 40. The arm in hi is drawn twice, 13
 * wide in white and 6.5 in orange, which leaves a border of 3.25 on each side.
 */
export const ember: Record<string, [emoji: string, drawing: Drawing]> = {
  hi: [
    '👋',
    {
      move: sway,
      parts: [
        ...[body(), open, smile],
        {
          move: { about: [82, 60], turn: [0, -22, 4, -22, 0] },
          shapes: [
            { d: 'M82 60c8-2 10-10 9-17', line: '#ffffff', width: 13 },
            { d: 'M82 60c8-2 10-10 9-17', line: '#ff7a1f', width: 6.5 },
          ],
        },
      ],
    },
  ],
  love: [
    '😍',
    {
      move: sway,
      parts: [
        body(),
        { move: { about: [50, 61], size: [1, 1.18, 1, 1.18, 1] }, shapes: [{ d: heart(39, 60) + heart(61, 60), fill: '#e5173f' }] },
        grin,
      ],
    },
  ],
  laugh: [
    '😂',
    {
      move: { ...hop, turn: [0, -4, 0, 4, 0] },
      seconds: 1,
      parts: [
        ...[body(), laughing, grin],
        {
          move: { y: [0, 5, 0] },
          shapes: [{ d: 'M25 62c-6 5-8 9-6 12s7 2 8-2c1-3 0-6-2-10ZM75 62c6 5 8 9 6 12s-7 2-8-2c-1-3 0-6 2-10Z', fill: '#58b7ff' }],
        },
      ],
    },
  ],
  cool: [
    '😎',
    {
      move: sway,
      parts: [
        ...[body(), { shapes: [ink('M43 73q9 4 15-3')] }],
        {
          move: { y: [0, 0, -9, -9, 0, 0, 0] },
          shapes: [
            { d: 'M28 53h44l-1 8c-1 7-15 8-18 0l-1-3h-4l-1 3c-3 8-17 7-18 0Z', fill: '#17171b' },
            { d: 'm33 57 5-2M56 57l5-2', line: '#ffffff', width: 2, opacity: 0.7 },
          ],
        },
      ],
    },
  ],
  party: [
    '🥳',
    {
      move: hop,
      seconds: 1.2,
      parts: [
        ...[body(), laughing, grin],
        {
          shapes: [
            { d: 'm38 26 15-26 10 28Z', fill: '#7a5cff', line: '#ffffff', width: 4 },
            { d: 'm44 17 13 3M41 23l19 4', line: '#ffd166' },
            { d: oval(53, 0, 4), fill: '#ff5fa2' },
          ],
        },
        ...[-1, 1].map(
          (side): Part => ({
            move: { y: [0, 34, 68], turn: [0, 160, 320], about: [50 + side * 42, 10], seen: [1, 1, 0] },
            shapes: [{ d: `M${48 + side * 42} 7h5v7h-5Z`, fill: side < 0 ? '#3fcf8e' : '#ffd166' }],
          }),
        ),
      ],
    },
  ],
  sleep: [
    '😴',
    {
      move: { about: [50, 94], size: [1, [1.03, 0.97], 1] },
      seconds: 3,
      parts: [
        ...[body(), closed, gasp],
        { move: { y: [0, -6, 0], seen: [1, 0.4, 1] }, shapes: [{ d: letter(74, 22, 10), line: '#4f6bff', width: 4 }] },
        { move: { y: [0, -9, 0], seen: [1, 0.2, 1] }, shapes: [{ d: letter(88, 6, 7), line: '#4f6bff', width: 3 }] },
      ],
    },
  ],
  wow: ['😮', { move: { ...hop, y: [0, -9, 0, 0, 0] }, parts: [body(), { ...open, move: { about: [50, 60], size: [1, 1.25, 1] } }, gasp] }],
  think: [
    '🤔',
    {
      move: { about: [50, 92], turn: [4, -4, 4] },
      seconds: 3,
      parts: [body(), open, { shapes: [ink('M43 73q9 4 15-3')] }, { move: { y: [0, -4, 0] }, shapes: [ink('M30 50q7-6 14-3', 3)] }],
    },
  ],
  shy: ['☺️', { move: sway, parts: [body(7), closed, smile] }],
  sad: [
    '😢',
    {
      move: { about: [50, 94], size: [1, [1.02, 0.97], 1] },
      parts: [
        ...[body(), open, frown],
        { move: { y: [0, 14], seen: [1, 0] }, shapes: [{ d: 'M37 68c-4 5-5 9-2 11s7-1 6-5c0-2-2-4-4-6Z', fill: '#58b7ff' }] },
      ],
    },
  ],
  angry: [
    '😡',
    {
      move: { about: [50, 92], x: [0, -2, 2, -2, 2, 0] },
      seconds: 0.8,
      parts: [
        ...[body(), frown],
        { shapes: [{ d: oval(40, 62, 4.4, 5) + oval(60, 62, 4.4, 5), fill: INK }, ink('m32 52 12 5M68 52l-12 5', 3.6)] },
      ],
    },
  ],
  wink: ['😉', { move: sway, parts: [body(), { shapes: [{ d: oval(39, 60, 4.6, 6.4), fill: INK }, ink('M55 61q6-6 12 0')] }, grin] }],
};
