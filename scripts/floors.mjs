import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

const service = join(import.meta.dirname, '../service');

/** Each area of the service with those that it needs: by its imports, also of types, and its `needs`. */
function standing() {
  const areas = readdirSync(service, { withFileTypes: true }).filter((entry) => entry.isDirectory() && entry.name !== 'fixtures');
  return new Map(
    areas.map(({ name }) => {
      const under = new Set();
      for (const file of readdirSync(join(service, name), { recursive: true, encoding: 'utf8' })) {
        if (!file.endsWith('.ts') || /(\.test|(^|[\\/])testing)\.ts$/.test(file)) continue;
        const text = readFileSync(join(service, name, file), 'utf8');
        // Files in subfolders need more steps up to reach another area.
        const up = '../'.repeat(file.split(/[\\/]/).length);
        for (const [, path] of text.matchAll(/^(?:import|export)\b(?:[^'";]*? from)? '([^']+)'/gm))
          if (path.startsWith(up) && !path.startsWith('../', up.length)) under.add(path.slice(up.length).split('/')[0]);
        if (file === 'index.ts')
          for (const [, other] of (/\bneeds: \[([^\]]*)/.exec(text)?.[1] ?? '').matchAll(/'(\w+)'/g)) under.add(other);
      }
      under.delete(name);
      return [name, under];
    }),
  );
}

/** The areas by floor, the lowest first. Throws when areas need each other. */
export function floors() {
  const all = standing();
  const heights = new Map();
  const heightOf = (area, way) => {
    if (way.includes(area))
      throw new Error(`These areas of the service stand on each other: ${[...way.slice(way.indexOf(area)), area].join(' → ')}`);
    if (!heights.has(area))
      heights.set(area, Math.max(-1, ...[...(all.get(area) ?? [])].map((other) => heightOf(other, [...way, area]))) + 1);
    return heights.get(area);
  };
  const found = [];
  for (const area of all.keys()) (found[heightOf(area, [])] ??= []).push(area);
  return found;
}
