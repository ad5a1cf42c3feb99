/*
 * Builds the cat's stickers from shared parts: one head, one muzzle, and eyes that are open, happy
 * or asleep. A mood lists them from back to front and adds a movement of the whole, of single
 * parts, or both. Since the parts are shared, a change to one shows in each mood that uses it; a
 * mood that needs another movement spreads the part into a new object.
 */
import type { Drawing, Move, Part, Shape } from './drawing';
import { oval } from './path';

/** The cat Борщ. */

const HEAD = 'M18 36 16 10c0-5 4-6 8-3l16 12c7-2 13-2 20 0L76 7c4-3 8-2 8 3l-2 26c6 7 9 15 9 24 0 20-17 32-41 32S9 80 9 60c0-9 3-17 9-24Z';
const INK = '#33231c';
const ink = (d: string, width = 3): Shape => ({ d, line: INK, width });

const head: Part = {
  shapes: [
    { d: HEAD, fill: '#ffffff', line: '#ffffff', width: 9 },
    { d: HEAD, fill: ['#f79a4a', '#e8743a'] },
    { d: 'M23 27l-1-13 11 8ZM77 27l1-13-11 8Z', fill: '#ffc7b0' },
    { d: 'M50 21v11M42 22l1 8M58 22l-1 8M12 56l9 2M12 66l9-1M88 56l-9 2M88 66l-9-1', line: '#c9542a', width: 3.6 },
    { d: 'M50 62c9-5 22 1 22 12 0 10-10 15-22 15s-22-5-22-15c0-11 13-17 22-12Z', fill: '#fff1e2' },
  ],
};
const muzzle: Part = {
  shapes: [{ d: 'M45 62h10l-5 6Z', fill: '#e0526b', line: '#e0526b', width: 2 }, ink('M50 69v3q-5 6-10 2M50 72q5 6 10 2', 2.6)],
};
/**
 * Only the height shrinks, so the eyes close onto their own middle line. In a loop of 2 seconds
 * the nine values are 7.5 frames apart: the eyes begin to close at frame 38, are shut at 45 and
 * open again at 53.
 */
const BLINK: Move = { about: [50, 52], size: [1, 1, 1, 1, 1, 1, 0.1, 1, 1].map((height): [number, number] => [1, height]) };
const eyes: Part = {
  move: BLINK,
  shapes: [
    { d: oval(34, 52, 5.5, 7) + oval(66, 52, 5.5, 7), fill: INK },
    { d: oval(36, 49, 2) + oval(68, 49, 2), fill: '#ffffff' },
  ],
};
/**
 * The arcs are centred on x 34 and 66, as the open eyes are, so either pair can take their place.
 */
const happy: Part = { shapes: [ink('M27 54q7-9 14 0M59 54q7-9 14 0', 3.6)] };
const asleep: Part = { shapes: [ink('M27 51q7 7 14 0M59 51q7 7 14 0', 3.6)] };
/**
 * Returns shapes and not a part, so that two paws can share one movement, as in hide.
 */
const paw = (x: number, y: number): Shape[] => [
  { d: oval(x, y, 9, 8), fill: '#fff1e2', line: '#e8743a', width: 3 },
  ink(`M${x - 3} ${y + 2}v4M${x + 3} ${y + 2}v4`, 2),
];
const nod: Move = { about: [50, 90], turn: [0, 3, 0, -3, 0] };

/**
 * In soup the head, eyes and muzzle are merged into one part, because they dip together while the
 * bowl stays still. In hide the paws start over the eyes, so the still picture shows them covered.
 */
export const cat: Record<string, [emoji: string, drawing: Drawing]> = {
  hello: ['🐱', { move: nod, parts: [head, eyes, muzzle, { move: { about: [84, 92], turn: [0, -20, 6, -20, 0] }, shapes: paw(84, 78) }] }],
  happy: ['😸', { move: { about: [50, 90], y: [0, -6, 0, -3, 0] }, seconds: 1.4, parts: [head, happy, muzzle] }],
  soup: [
    '🍲',
    {
      parts: [
        { move: { about: [50, 90], y: [0, 5, 5, 0, 0] }, shapes: [...head.shapes, ...happy.shapes, ...muzzle.shapes] },
        {
          shapes: [
            { d: 'M16 80h68c0 13-10 21-22 21H38C26 101 16 93 16 80Z', fill: '#4f7ef0', line: '#ffffff', width: 4 },
            { d: oval(50, 80, 34, 6), fill: '#b3203f' },
            { d: oval(44, 79, 7, 2.4), fill: '#ffffff' },
          ],
        },
        {
          move: { y: [0, -8, -14], seen: [0.8, 0.5, 0] },
          shapes: [{ d: 'M8 70q-4-5 0-10t0-10M92 70q4-5 0-10t0-10', line: '#ffffff', width: 3 }],
        },
      ],
    },
  ],
  sleep: ['😴', { move: { about: [50, 94], size: [1, [1.03, 0.97], 1] }, seconds: 3, parts: [head, asleep, muzzle] }],
  what: [
    '😳',
    {
      parts: [
        { ...head, move: { about: [50, 90], size: [1, 1.04, 1] } },
        { ...eyes, move: { about: [50, 52], size: [1, 1.35, 1.35, 1] } },
        muzzle,
      ],
    },
  ],
  no: ['🙅', { move: { about: [50, 92], x: [0, -6, 0, 6, 0] }, seconds: 1, parts: [head, asleep, muzzle] }],
  grumpy: [
    '😾',
    { move: { about: [50, 92], turn: [-2, 2, -2] }, parts: [head, eyes, { shapes: [ink('M25 42l15 5M75 42l-15 5', 4)] }, muzzle] },
  ],
  hide: ['🙈', { parts: [head, eyes, muzzle, { move: { y: [0, 0, 16, 16, 0, 0] }, shapes: [...paw(34, 53), ...paw(66, 53)] }] }],
};
