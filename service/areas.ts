import type { Area } from './base/service';

const FOUND = import.meta.glob<Area>('./*/index.ts', { import: 'default', eager: true });

type Named = Area & { name: string };

/** Finds all areas: the folders here with an `index.ts`. Each comes after those that it needs. Tests add `more` of their own. */
export function findAreas(more: Named[] = []): Named[] {
  const found = Object.entries(FOUND).map(([path, area]): Named => ({ ...area, name: path.split('/')[1] }));
  const areas = new Map([...found, ...more].map((area) => [area.name, area]));
  const sorted = new Map<string, Named>();
  const take = (name: string, way: string[]) => {
    if (sorted.has(name)) return;
    const area = areas.get(name);
    if (!area) throw new Error(`${way.at(-1)} needs an area ${name}, which isn't there`);
    if (way.includes(name)) throw new Error(`These areas need each other: ${[...way, name].join(', ')}`);
    for (const other of area.needs ?? []) take(other, [...way, name]);
    sorted.set(name, area);
  };
  for (const name of areas.keys()) take(name, []);
  return [...sorted.values()];
}
