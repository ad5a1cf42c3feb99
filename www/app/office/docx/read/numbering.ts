import { labelOf } from './labels';
import { attribute, descendants, property } from './xml';

/** The place of a paragraph in a list. */
export interface ListEntry {
  /** What the file calls the list. */
  id: string;
  list: 'ul' | 'ol';
  level: number;
  number: number;
  definition?: Definition;
  /** What stands before the text, such as 2.1. */
  label: string;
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
  /** The levels that have done so. */
  begun: Set<number>;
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
        begun: new Set(),
      });
    }
  }

  /** Counts from the beginning again. */
  restart(): void {
    for (const { definition, begun } of this.instances.values()) {
      begun.clear();
      if (definition) definition.counts.length = 0;
    }
  }

  /** The entry that the next paragraph with these properties is; none if they show nothing. */
  read(properties: Element): ListEntry | undefined {
    return this.next(property(properties, 'numId') ?? '', levelFrom(property(properties, 'ilvl')));
  }

  next(id: string, level: number): ListEntry | undefined {
    const instance = this.instances.get(id);
    const format = instance?.definition?.levels[0]?.format ?? 'bullet';
    if (id === '0' || format === 'none') return undefined;
    const entry: ListEntry = { id, list: format === 'bullet' ? 'ul' : 'ol', level, number: 1, label: '' };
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
function count({ restarts, begun }: Instance, definition: Definition, level: number): Partial<ListEntry> {
  const { counts, levels } = definition;
  const first = (at: number) => levels[at]?.start || 1;
  const last = counts[level];
  const number = (!begun.has(level) && restarts.get(level)) || (last === undefined ? first(level) : last + 1);
  begun.add(level);
  counts.length = level;
  counts[level] = number;
  const { format, label = '' } = levels[level] ?? {};
  // A bullet is a sign of a font that others don't have.
  if (format === 'bullet') return { number, definition, label: '•' };
  const filled = label.replace(/%(\d)/g, (_, digit) => {
    const at = Number(digit) - 1;
    return labelOf(counts[at] ?? first(at), levels[at]?.format ?? 'decimal');
  });
  return { number, definition, label: filled };
}
