/*
 * Builds the XML of the numbering part. Definitions describe how nine levels look, each list
 * instance points to one of them, and paragraphs refer to an instance by its id. All bullets share
 * instance 1, while every numbered list has an instance of its own and so a count of its own.
 * numberingXml puts these together from the lists that the package has collected.
 */
import { DECLARATION, WORD } from './names';

const LEVELS = [0, 1, 2, 3, 4, 5, 6, 7, 8];
const BULLETS = ['•', '◦', '▪'];

/** The indentation of list entries, in twips. */
export const textIndent = (level: number): number => 720 + 360 * level;

export type ListKind = 'bullet' | 'number' | 'multilevel';

export function definitionXml(kind: ListKind, id: number): string {
  const [format, label] = KINDS[kind];
  const levels = LEVELS.map(
    (level) => `<w:lvl w:ilvl="${level}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${label(level)}"/>\
<w:lvlJc w:val="left"/><w:pPr><w:ind w:left="${textIndent(level)}" w:hanging="360"/></w:pPr></w:lvl>`,
  );
  return `<w:abstractNum w:abstractNumId="${id}"><w:multiLevelType w:val="hybridMultilevel"/>${levels.join('')}</w:abstractNum>`;
}

export interface NumberedList {
  level: number;
  start: number;
  /** Whether deeper entries include the numbers above them, as in 2.1. */
  multilevel: boolean;
}

const bulletLabel = (level: number): string => BULLETS[level % BULLETS.length]!;
const numberLabel = (level: number): string => `%${level + 1}.`;
/**
 * Level 2 gives "%1.%2.%3.", where Word fills in the current number of each level.
 */
const multilevelLabel = (level: number): string =>
  LEVELS.slice(0, level + 1)
    .map(numberLabel)
    .join('');

const KINDS: Record<ListKind, [format: string, label: (level: number) => string]> = {
  bullet: ['bullet', bulletLabel],
  number: ['decimal', numberLabel],
  multilevel: ['decimal', multilevelLabel],
};

/**
 * The override makes this list count from its own start at its level, although it may share its
 * definition with others.
 */
export const listXml = (id: number, definition: number, { level, start }: NumberedList): string =>
  `<w:num w:numId="${id}"><w:abstractNumId w:val="${definition}"/>\
<w:lvlOverride w:ilvl="${level}"><w:startOverride w:val="${start}"/></w:lvlOverride></w:num>`;

/** List 1 is for bullets, numbered lists follow. */
export function numberingXml(numbered: NumberedList[]): string {
  const lists = numbered.length ? numbered : [{ level: 0, start: 1, multilevel: false }];
  const definitions = [definitionXml('bullet', 0), definitionXml('number', 1)];
  if (lists.some((list) => list.multilevel)) definitions.push(definitionXml('multilevel', 2));
  // The ids must match those that addList has given out: the first list, at index 0, is 2.
  // Definition 2 exists only if some list is multilevel.
  const instances = lists.map((list, i) => listXml(i + 2, list.multilevel ? 2 : 1, list));
  return `${DECLARATION}<w:numbering xmlns:w="${WORD}">${definitions.join('')}\
<w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>${instances.join('')}</w:numbering>`;
}
