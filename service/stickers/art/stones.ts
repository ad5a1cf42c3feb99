/*
 * Builds the drawings of three stones with one helper, which stacks a body, a hole and a face made
 * of lines. Each drawing has a single part without a `move`, and the seed stores them as still
 * pictures.
 */
import type { Drawing, Shape } from './drawing';
import { oval } from './path';

/** Stones with holes. They aren't animated. */

const INK = '#2f3136';

const stone = (d: string, colours: [string, string], hole: [x: number, y: number], face: string): Drawing => {
  // The order matters: the white line is 9 wide, so about 4.5 of it shows around the coloured body
  // laid over it.
  const shapes: Shape[] = [
    { d, fill: '#ffffff', line: '#ffffff', width: 9 },
    { d, fill: colours },
    { d: oval(...hole, 9, 10), fill: INK },
    { d: face, line: INK, width: 3.4 },
  ];
  return { parts: [{ shapes }] };
};

export const stones: Record<string, [emoji: string, drawing: Drawing]> = {
  round: [
    '🪨',
    stone(
      'M14 56C12 30 36 16 56 18s34 18 32 42-22 28-42 28S16 78 14 56Z',
      ['#b9bec7', '#8a909b'],
      [68, 38],
      'M30 54v5M50 54v5M34 68q6 6 12 0',
    ),
  ],
  flat: [
    '😌',
    stone(
      'M6 60c4-18 26-24 48-24s38 8 40 24-20 26-46 26S2 76 6 60Z',
      ['#d8b79a', '#a9805f'],
      [76, 58],
      'M26 56q5 5 10 0M46 56q5 5 10 0M36 69h10',
    ),
  ],
  tall: [
    '😮',
    stone(
      'M36 12c16-8 32 4 34 26s10 48-18 52-32-18-30-42 2-30 14-36Z',
      ['#9fb6a6', '#6d8a77'],
      [52, 28],
      `M38 54v5M56 54v5${oval(47, 71, 4, 5)}`,
    ),
  ],
};
