import type { Drawing } from './drawing';
import { oval } from './path';

/** Emoji for travellers. */

export const road: Record<string, [emoji: string, drawing: Drawing]> = {
  train: [
    '🚆',
    {
      seconds: 0.8,
      move: { y: [0, -2, 0, -1, 0] },
      parts: [
        {
          shapes: [
            { d: 'M24 96l10-12M76 96 66 84', line: '#58595f', width: 6 },
            { d: 'M20 26C20 10 34 6 50 6s30 4 30 20v44c0 9-6 14-14 14H34c-8 0-14-5-14-14Z', fill: ['#ff7b4f', '#d83a2e'] },
            { d: 'M28 26h44v22H28Z', fill: '#cfefff', line: '#cfefff', width: 4 },
            { d: oval(33, 67, 5) + oval(67, 67, 5), fill: '#ffe9a8' },
          ],
        },
      ],
    },
  ],
  plane: [
    '✈️',
    {
      move: { about: [50, 50], turn: [-4, 4, -4], y: [2, -3, 2] },
      parts: [
        {
          shapes: [
            { d: 'M44 42 22 12h12l30 26ZM44 58 22 88h12l30-26ZM18 46 6 30h8l16 14ZM18 54 6 70h8l16-14Z', fill: '#5f8dff' },
            {
              d: 'M8 50c6-8 46-12 66-10 12 1 20 6 20 10s-8 9-20 10C54 62 14 58 8 50Z',
              fill: ['#ffffff', '#cdd8ee'],
              line: '#9fb2d8',
              width: 2,
            },
          ],
        },
      ],
    },
  ],
  bag: [
    '🧳',
    {
      move: { about: [50, 92], turn: [0, 5, 0, -5, 0] },
      parts: [
        {
          shapes: [
            { d: 'M36 28V12h28v16', line: '#6b4a2f', width: 7 },
            { d: 'M22 28h56c7 0 12 5 12 12v38c0 7-5 12-12 12H22c-7 0-12-5-12-12V40c0-7 5-12 12-12Z', fill: ['#e3a45b', '#b8712f'] },
            { d: 'M30 28v62M70 28v62', line: '#7d4a1e', width: 6 },
          ],
        },
        { move: { about: [50, 52], turn: [0, 14, 0] }, shapes: [{ d: 'M42 50h16v18H42Z', fill: '#fff1d6' }] },
      ],
    },
  ],
  pin: [
    '📍',
    {
      parts: [
        { move: { about: [50, 92], size: [1, [0.6, 0.8], 1] }, shapes: [{ d: oval(50, 92, 22, 5), fill: '#000000', opacity: 0.25 }] },
        {
          move: { y: [0, -10, 0] },
          shapes: [
            { d: 'M50 90C36 70 20 54 20 36 20 18 34 6 50 6s30 12 30 30c0 18-16 34-30 54Z', fill: ['#ff6f7d', '#e0243f'] },
            { d: oval(50, 36, 12), fill: '#ffffff' },
          ],
        },
      ],
    },
  ],
  sun: [
    '☀️',
    {
      seconds: 4,
      parts: [
        {
          move: { about: [50, 50], turn: [0, 45, 90] },
          shapes: [{ d: 'M50 4v12M50 84v12M4 50h12M84 50h12M17 17l9 9M74 74l9 9M83 17l-9 9M26 74l-9 9', line: '#ffb52e', width: 8 }],
        },
        { shapes: [{ d: oval(50, 50, 24), fill: ['#ffe27a', '#ffa51f'] }] },
      ],
    },
  ],
  rain: [
    '🌧️',
    {
      seconds: 1,
      parts: [
        { move: { y: [0, 14], seen: [1, 0] }, shapes: [{ d: 'M30 70l-4 10M50 70l-4 10M70 70l-4 10', line: '#3f97ff', width: 6 }] },
        {
          shapes: [
            {
              d: 'M24 66C8 66 4 48 16 41 14 26 30 18 41 24 48 8 74 10 76 30c16 0 20 18 12 27-4 7-10 9-16 9Z',
              fill: ['#dfe7f2', '#9fb0c8'],
            },
          ],
        },
      ],
    },
  ],
};
