import { randomInt } from 'node:crypto';
import type { Puzzle } from '#common/records/gates';

/** Questions with their right answers. The wrong ones come from the other questions. */
const KINDS: Record<string, string[]> = {
  'Выберите всех животных': ['🐶', '🦊', '🐼', '🐸', '🐱', '🦉'],
  'Выберите всё, что едет': ['🚗', '🚲', '🚂', '🚌', '🛵', '🚜'],
  'Выберите всё, что едят': ['🍎', '🍕', '🥕', '🧀', '🍞', '🍇'],
  'Выберите все инструменты музыкантов': ['🎸', '🎺', '🎻', '🥁', '🎹', '🪗'],
};
const CELLS = 9;

const shuffled = <T>(list: readonly T[]): T[] => {
  const rest = [...list];
  return list.map(() => rest.splice(randomInt(rest.length), 1)[0]);
};

/** A random puzzle, with the positions of the right items. */
export function makePuzzle(): { puzzle: Puzzle; right: number[] } {
  const [prompt, ...others] = shuffled(Object.keys(KINDS));
  const wanted = shuffled(KINDS[prompt]).slice(0, 2 + randomInt(3));
  const rest = shuffled(others.flatMap((other) => KINDS[other])).slice(0, CELLS - wanted.length);
  const items = shuffled([...wanted, ...rest]);
  return { puzzle: { prompt, items }, right: wanted.map((item) => items.indexOf(item)) };
}
