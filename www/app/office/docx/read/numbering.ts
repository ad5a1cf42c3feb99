import { labelOf } from './labels';
import { attribute, descendants, property } from './xml';

/** The place of a paragraph in a list. */
export interface ListEntry {
  list: 'ul' | 'ol';
  level: number;
  number: number;
  definition?: Definition;
  /** What stands before the text, such as 2.1. */
  label?: string;
}

interface Definition {
  levels: Level[];
  /** Whether numbers show those of the levels above. */
  multilevel: boolean;
  /** The last number given at each level. */
  counts: number[];
}

interface Level {
  format: string;
  /** With `%1` for the number of the first level and so on. */
  label: string;
  start: number;
}

interface Instance {
  definition?: Definition;
  /** Numbers from which levels begin anew with this instance; each does so once. */
  restarts: Map<number, number>;
}

const DEEPEST_LEVEL = 8;

export class Numbering {
  private instances = new Map<string, Instance>();

  constructor(numbering: Document | undefined) {
    const definitions = new Map(descendants(numbering, 'abstractNum').map((one) => [attribute(one, 'abstractNumId'), readDefinition(one)]));
    for (const one of descendants(numbering, 'num')) {
      const restarts = descendants(one, 'lvlOverride').map((level): [number, number] => [levelOf(level), wholeOf(level, 'startOverride')]);
      this.instances.set(attribute(one, 'numId') ?? '', {
        definition: definitions.get(property(one, 'abstractNumId')),
        restarts: new Map(restarts.filter(([, start]) => !Number.isNaN(start))),
      });
    }
  }

  /** The entry that the next paragraph with these properties is; none if they show nothing. */
  next(properties: Element): ListEntry | undefined {
    const id = property(properties, 'numId') ?? '';
    const instance = this.instances.get(id);
    const format = instance?.definition?.levels[0]?.format ?? 'bullet';
    if (id === '0' || format === 'none') return undefined;
    const level = levelFrom(property(properties, 'ilvl'));
    const entry: ListEntry = { list: format === 'bullet' ? 'ul' : 'ol', level, number: 1 };
    return instance?.definition ? { ...entry, ...count(instance, instance.definition, level) } : entry;
  }
}

function readDefinition(definition: Element): Definition {
  const levels: Level[] = [];
  for (const level of descendants(definition, 'lvl')) {
    levels[levelOf(level)] = {
      format: property(level, 'numFmt') ?? 'bullet',
      label: property(level, 'lvlText') ?? '',
      start: wholeOf(level, 'start'),
    };
  }
  return { levels, multilevel: levels.some(({ label }) => /%\d.*%\d/.test(label)), counts: [] };
}

const wholeOf = (parent: Element, name: string): number => Number.parseInt(property(parent, name) ?? '', 10);
const levelOf = (element: Element): number => levelFrom(attribute(element, 'ilvl'));
const levelFrom = (value: string | undefined): number => Math.min(Math.max(Number.parseInt(value ?? '', 10) || 0, 0), DEEPEST_LEVEL);

/** Numbers go on across other text, and begin anew below each entry of a higher level. */
function count({ restarts }: Instance, definition: Definition, level: number): Partial<ListEntry> {
  const { counts, levels } = definition;
  const first = (at: number) => levels[at]?.start || 1;
  const last = counts[level];
  const number = restarts.get(level) ?? (last === undefined ? first(level) : last + 1);
  restarts.delete(level);
  counts.length = level;
  counts[level] = number;
  const label = levels[level]?.label.replace(/%(\d)/g, (_, digit) => {
    const at = Number(digit) - 1;
    return labelOf(counts[at] ?? first(at), levels[at]?.format ?? 'decimal');
  });
  return { number, definition, label };
}
