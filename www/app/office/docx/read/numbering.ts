import { attribute, child, descendants, property } from './xml';

export interface Numbering {
  /** The kind of a paragraph's list; none when its numbering shows nothing. */
  list(id: string): 'ul' | 'ol' | undefined;
  /** The number of the next paragraph, counted as the format does: on across other text, anew below each higher level. */
  next(id: string, level: number): number;
}

interface Definition {
  format: string;
  starts: Map<number, number>;
  /** The last number given at each level. */
  counts: number[];
}

interface Instance {
  definition: Definition | undefined;
  /** Levels that begin anew with this instance; each does so once. */
  restarts: Map<number, number>;
}

export function readNumbering(numbering: Document): Numbering {
  const definitions = new Map(descendants(numbering, 'abstractNum').map((one) => [attribute(one, 'abstractNumId'), readDefinition(one)]));
  const instances = new Map(
    descendants(numbering, 'num').map((one) => [
      attribute(one, 'numId'),
      { definition: definitions.get(property(one, 'abstractNumId')), restarts: readLevels(one, 'lvlOverride', 'startOverride') },
    ]),
  );
  return {
    list(id) {
      const format = instances.get(id)?.definition?.format ?? 'bullet';
      if (id === '0' || format === 'none') return undefined;
      return format === 'bullet' ? 'ul' : 'ol';
    },
    next: (id, level) => nextNumber(instances.get(id), level),
  };
}

function readDefinition(definition: Element): Definition {
  const format = property(child(definition, 'lvl'), 'numFmt') ?? 'bullet';
  return { format, starts: readLevels(definition, 'lvl', 'start'), counts: [] };
}

function readLevels(parent: Element, name: string, value: string): Map<number, number> {
  const levels = descendants(parent, name).map((level): [number, number] => [
    Number(attribute(level, 'ilvl')),
    Number(property(level, value)),
  ]);
  return new Map(levels.filter(([, start]) => Number.isInteger(start)));
}

function nextNumber(instance: Instance | undefined, level: number): number {
  if (!instance?.definition) return 1;
  const { counts, starts } = instance.definition;
  const restart = instance.restarts.get(level);
  instance.restarts.delete(level);
  const next = restart ?? (counts[level] === undefined ? (starts.get(level) ?? 1) : counts[level] + 1);
  counts.length = level;
  counts[level] = next;
  return next;
}
