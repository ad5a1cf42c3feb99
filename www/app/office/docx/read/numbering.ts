import { labelOf } from './labels';
import { attribute, descendants, property } from './xml';

/** The place of a paragraph in a list. */
export interface ListEntry {
  /** The id of the list in the file. */
  id: string;
  list: 'ul' | 'ol';
  level: number;
  number: number;
  definition?: Definition;
  /** The text of the number, such as "2.1." */
  label: string;
}

interface Definition {
  levels: Level[];
  /** Whether numbers include those of the levels above. */
  multilevel: boolean;
  /** The last number of each level. */
  counts: number[];
}

interface Level {
  format: string;
  /** `%1` stands for the number of the first level, and so on. */
  label: string;
  start: number;
}

interface Instance {
  definition?: Definition;
  /** The numbers at which levels start again with this instance, once each. */
  restarts: Map<number, number>;
  /** The levels that have started again already. */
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

  /** Starts all lists again. */
  restart(): void {
    for (const { definition, begun } of this.instances.values()) {
      begun.clear();
      if (definition) definition.counts.length = 0;
    }
  }

  /** The list entry of the next paragraph with these properties. Undefined when it shows no number. */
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

/** Numbering continues after other text, and starts again after an entry of a higher level. */
function count({ restarts, begun }: Instance, definition: Definition, level: number): Partial<ListEntry> {
  const { counts, levels } = definition;
  const first = (at: number) => levels[at]?.start || 1;
  const last = counts[level];
  const number = (!begun.has(level) && restarts.get(level)) || (last === undefined ? first(level) : last + 1);
  begun.add(level);
  counts.length = level;
  counts[level] = number;
  const { format, label = '' } = levels[level] ?? {};
  // Bullets are characters of special fonts, which other devices lack.
  if (format === 'bullet') return { number, definition, label: '•' };
  const filled = label.replace(/%(\d)/g, (_, digit) => {
    const at = Number(digit) - 1;
    return labelOf(counts[at] ?? first(at), levels[at]?.format ?? 'decimal');
  });
  return { number, definition, label: filled };
}
