import { randomInt } from 'node:crypto';
import type { Puzzle } from '#common/records/gates';

/** What a person tells apart at a glance. */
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

/** A new puzzle with the places of the items that answer it. */
export function makePuzzle(): { puzzle: Puzzle; right: number[] } {
  const [prompt, ...others] = shuffled(Object.keys(KINDS));
  const wanted = shuffled(KINDS[prompt]).slice(0, 2 + randomInt(3));
  const rest = shuffled(others.flatMap((other) => KINDS[other])).slice(0, CELLS - wanted.length);
  const items = shuffled([...wanted, ...rest]);
  return { puzzle: { prompt, items }, right: wanted.map((item) => items.indexOf(item)) };
}
