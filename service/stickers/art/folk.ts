/*
 * Describes six characters as SVG paths in a square of about 100 units and passes them to
 * `moodsOf`. The main shape of a character is a constant, used both as `outline` and as a layer of
 * `body`, so the two stay in step. The seed takes the results as the drawings of its packs.
 */
import { moodsOf } from './character';
import { oval } from './path';

/** Characters with moods. */

const GHOST = 'M12 50C12 22 28 6 50 6s38 16 38 44v40c-4 7-10 5-13-1-4 7-11 7-14 0-3 7-10 8-13 0-3 7-10 7-14 0-3 6-18 8-22 1Z';
export const ghost = moodsOf({
  outline: GHOST,
  body: [
    { d: GHOST, fill: ['#d9d0ff', '#8f7bf0'] },
    { d: 'M22 46c0-16 8-27 20-31', line: '#ffffff', width: 5, opacity: 0.55 },
  ],
  face: [50, 46],
  apart: 13,
  ink: '#241a4d',
});

const CLOUD = 'M24 86C6 86-2 66 9 54 4 36 22 24 36 31 44 10 78 12 80 36c18 0 26 20 16 34-4 12-14 16-24 16Z';
export const cloud = moodsOf({
  outline: CLOUD,
  body: [
    { d: CLOUD, fill: ['#e9f5ff', '#8cc4f5'] },
    { d: 'M18 60c-1-8 4-14 11-15M46 30c4-6 12-9 19-6', line: '#ffffff', width: 5, opacity: 0.9 },
  ],
  face: [52, 56],
  ink: '#17324f',
});

const CAP = 'M4 50C5 22 26 6 50 6s45 16 46 44c0 10-92 10-92 0Z';
const STEM = 'M30 50h40c0 18 8 26 5 36-3 9-47 9-50 0-3-10 5-18 5-36Z';
/**
 * Both paths start with an absolute `M` and end with `Z`, so joined they stay two closed shapes.
 * The face sits on the stem, which is 40 wide at its top.
 */
export const mushroom = moodsOf({
  outline: CAP + STEM,
  body: [
    { d: STEM, fill: ['#fff4de', '#efd3a6'] },
    { d: CAP, fill: ['#ff6b4a', '#cf2f2f'] },
    { d: oval(30, 30, 8, 7) + oval(58, 20, 9, 7) + oval(78, 38, 7, 6) + oval(52, 43, 5, 4), fill: '#fff4de' },
  ],
  face: [50, 65],
  apart: 10,
});

const CUP = 'M12 28h58v46c0 11-7 18-17 18H29c-10 0-17-7-17-18Z';
const HANDLE = 'M70 40h8c18 0 18 30-3 30h-5';
/**
 * The handle in `body` is an open line, so the outline has a closed shape for it: it starts at y
 * 34, 6 above the line at 40, which covers half the width of 9. The rim follows the cup too: 41 ±
 * 29 gives its edges, 12 and 70.
 */
export const mug = moodsOf({
  outline: `${CUP}M70 34h8c28 0 26 42-3 42h-5Z`,
  body: [
    { d: HANDLE, line: '#1d7f86', width: 9 },
    { d: CUP, fill: ['#48c7c2', '#1f8f98'] },
    { d: oval(41, 28, 29, 6), fill: '#5a2f1a', line: '#7be0da', width: 3 },
  ],
  face: [41, 52],
});

const DUMPLING = 'M4 64C4 38 24 22 50 22s46 16 46 42c0 16-20 24-46 24S4 80 4 64Z';
export const dumpling = moodsOf({
  outline: DUMPLING,
  body: [
    { d: DUMPLING, fill: ['#fff3dc', '#eec994'] },
    { d: 'M16 44q6 2 8 9M29 32q6 4 6 11M44 26q5 5 3 12M60 26q2 6-2 12M75 34q0 6-5 10M86 45q-2 6-7 8', line: '#d3a469', width: 3.2 },
  ],
  face: [50, 60],
  apart: 14,
});

const DROP = 'M50 4c9 20 36 36 36 58 0 20-16 32-36 32S14 82 14 62C14 40 41 24 50 4Z';
export const drop = moodsOf({
  outline: DROP,
  body: [
    { d: DROP, fill: ['#7fe0ff', '#2f8bff'] },
    { d: 'M25 64c0-10 6-16 12-23', line: '#ffffff', width: 5, opacity: 0.6 },
  ],
  face: [50, 60],
  apart: 13,
  ink: '#0b2a55',
});
