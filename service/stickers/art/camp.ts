/*
 * Gives a set of small scenes as plain data: an emoji and a drawing under each key, in the form
 * that stillOf and animationOf take. Parts are painted in list order, so the fire, compass, lake
 * and mug have their fixed shapes first and the moving ones over them, while the tent's flag goes
 * behind the canvas. The still picture uses the first value of each movement, so that value has to
 * look right by itself.
 */
import type { Drawing } from './drawing';
import { oval } from './path';

/** Emoji for campers. */

const WOOD = '#8a5a34';

/**
 * A turn or size needs its own fixed point, such as the star's centre at 78, 28, or it works
 * around the middle of the box. Values are spread evenly: the compass has six over 3 seconds, or
 * 90 frames, so the needle reaches a new angle each 18 frames. The mug's steam doesn't return to
 * its start, but it has faded to 0 by then, which hides the jump.
 */
export const camp: Record<string, [emoji: string, drawing: Drawing]> = {
  tent: [
    '⛺',
    {
      parts: [
        { move: { about: [50, 14], turn: [0, 14, 0] }, shapes: [{ d: 'M50 14V0l18 6Z', fill: '#ff5a4a' }] },
        {
          shapes: [
            { d: 'M50 12 94 88H6Z', fill: ['#ffb52e', '#ff7a1f'], line: '#ff7a1f', width: 6 },
            { d: 'M50 44 68 88H32Z', fill: '#5c2a10' },
          ],
        },
      ],
    },
  ],
  fire: [
    '🔥',
    {
      seconds: 1,
      parts: [
        { shapes: [{ d: 'M18 92 82 76M82 92 18 76', line: WOOD, width: 11 }] },
        {
          move: { about: [50, 80], size: [1, [0.94, 1.08], 1, [1.05, 0.95], 1] },
          shapes: [
            { d: 'M50 6c4 20 28 30 28 52 0 16-12 26-28 26S22 74 22 58C22 40 42 32 50 6Z', fill: ['#ffb52e', '#ff4a1f'] },
            { d: 'M50 42c2 10 14 15 14 26 0 9-6 14-14 14s-14-5-14-14c0-11 12-16 14-26Z', fill: '#ffe08a' },
          ],
        },
      ],
    },
  ],
  compass: [
    '🧭',
    {
      seconds: 3,
      parts: [
        { shapes: [{ d: oval(50, 50, 42), fill: '#f3efe6', line: '#3b6fd8', width: 9 }] },
        {
          move: { about: [50, 50], turn: [30, 62, 12, 44, 24, 30] },
          shapes: [
            { d: 'M50 18 60 50H40Z', fill: '#e5383b' },
            { d: 'M50 82 60 50H40Z', fill: '#58595f' },
          ],
        },
      ],
    },
  ],
  lake: [
    '🌊',
    {
      parts: [
        {
          shapes: [
            { d: oval(50, 50, 46), fill: ['#ffd7a0', '#ff9e7a'] },
            { d: oval(50, 42, 15), fill: '#fff3d0' },
          ],
        },
        {
          move: { x: [-3, 3, -3] },
          shapes: [{ d: 'M8 58q10-8 21 0t21 0 21 0 21 0C90 80 74 95 50 95S10 80 8 58Z', fill: ['#3fa9e0', '#2263b0'] }],
        },
        { move: { x: [4, -4, 4] }, shapes: [{ d: 'M30 74q7-5 14 0M52 82q7-5 14 0', line: '#ffffff', width: 4, opacity: 0.8 }] },
      ],
    },
  ],
  moon: [
    '🌙',
    {
      seconds: 3,
      parts: [
        {
          move: { about: [50, 50], turn: [-6, 6, -6] },
          shapes: [{ d: 'M62 10C30 10 14 32 14 52s16 40 40 40c16 0 28-8 34-20-30 8-52-26-26-62Z', fill: ['#ffe9a8', '#ffc34d'] }],
        },
        { move: { about: [78, 28], size: [1, 0.5, 1] }, shapes: [{ d: 'M78 16l4 8 8 4-8 4-4 8-4-8-8-4 8-4Z', fill: '#ffe9a8' }] },
      ],
    },
  ],
  mug: [
    '☕',
    {
      parts: [
        {
          shapes: [
            { d: 'M70 48h8c16 0 16 26-2 26h-8', line: '#c43d3d', width: 8 },
            { d: 'M16 40h58v36c0 10-7 16-16 16H32c-9 0-16-6-16-16Z', fill: ['#f05a4f', '#c43d3d'] },
          ],
        },
        { move: { y: [0, -10], seen: [0.9, 0] }, shapes: [{ d: 'M34 30q-6-7 0-13t0-12M56 30q-6-7 0-13t0-12', line: '#b1b0b5', width: 5 }] },
      ],
    },
  ],
};
