import type { Area } from './base/service';

const FOUND = import.meta.glob<Area>('./*/index.ts', { import: 'default', eager: true });

/** Every folder here with an `index.ts` is an area. Those that others need come first. */
export function findAreas(): (Area & { name: string })[] {
  const areas = new Map(Object.entries(FOUND).map(([path, area]) => [path.split('/')[1], area]));
  const sorted = new Map<string, Area & { name: string }>();
  const take = (name: string, way: string[]) => {
    if (sorted.has(name)) return;
    const area = areas.get(name);
    if (!area) throw new Error(`${way.at(-1)} needs an area ${name}, which isn't there`);
    if (way.includes(name)) throw new Error(`These areas need each other: ${[...way, name].join(', ')}`);
    for (const other of area.needs ?? []) take(other, [...way, name]);
    sorted.set(name, { ...area, name });
  };
  for (const name of areas.keys()) take(name, []);
  return [...sorted.values()];
}
