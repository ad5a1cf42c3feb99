import { attribute, child, descendants, property } from './xml';

/** The place of a paragraph in a list. */
export interface ListEntry {
  list: 'ul' | 'ol';
  level: number;
  number: number;
  /** Whether deeper entries show the numbers above them too, as in 2.1. */
  multilevel: boolean;
}

interface Definition {
  format: string;
  multilevel: boolean;
  starts: Map<number, number>;
  /** The last number given at each level. */
  counts: number[];
}

interface Instance {
  definition?: Definition;
  /** Levels that begin anew with this instance; each does so once. */
  restarts: Map<number, number>;
}

const DEEPEST_LEVEL = 8;

export class Numbering {
  private instances: Map<string, Instance>;

  constructor(numbering: Document) {
    const definitions = new Map(descendants(numbering, 'abstractNum').map((one) => [attribute(one, 'abstractNumId'), readDefinition(one)]));
    this.instances = new Map(
      descendants(numbering, 'num').map((one) => [
        attribute(one, 'numId') ?? '',
        { definition: definitions.get(property(one, 'abstractNumId')), restarts: readLevels(one, 'lvlOverride', 'startOverride') },
      ]),
    );
  }

  /** The entry that the next paragraph with this numbering is; none if the numbering shows nothing. */
  next(numbering: Element): ListEntry | undefined {
    const id = property(numbering, 'numId') ?? '';
    const level = Math.min(Math.max(Math.trunc(Number(property(numbering, 'ilvl'))) || 0, 0), DEEPEST_LEVEL);
    const instance = this.instances.get(id);
    const { format = 'bullet', multilevel = false } = instance?.definition ?? {};
    if (id === '0' || format === 'none') return undefined;
    return { list: format === 'bullet' ? 'ul' : 'ol', level, number: nextNumber(instance, level), multilevel };
  }
}

function readDefinition(definition: Element): Definition {
  return {
    format: property(child(definition, 'lvl'), 'numFmt') ?? 'bullet',
    multilevel: descendants(definition, 'lvlText').some((text) => /%\d.*%\d/.test(attribute(text, 'val') ?? '')),
    starts: readLevels(definition, 'lvl', 'start'),
    counts: [],
  };
}

function readLevels(parent: Element, name: string, value: string): Map<number, number> {
  const levels = descendants(parent, name).map((level): [number, number] => [
    Number(attribute(level, 'ilvl')),
    Number(property(level, value)),
  ]);
  return new Map(levels.filter(([, start]) => Number.isInteger(start)));
}

/** Numbers go on across other text, and begin anew below each entry of a higher level. */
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
