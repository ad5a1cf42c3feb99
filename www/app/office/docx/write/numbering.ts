import { DECLARATION, WORD } from './names';

const LEVELS = [0, 1, 2, 3, 4, 5, 6, 7, 8];
const BULLETS = ['•', '◦', '▪'];

/** Where the text of a list's entry begins, in twips. */
export const textIndent = (level: number): number => 720 + 360 * level;

function listDefinition(id: number, format: string, label: (level: number) => string): string {
  const levels = LEVELS.map(
    (level) => `<w:lvl w:ilvl="${level}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${label(level)}"/>\
<w:lvlJc w:val="left"/><w:pPr><w:ind w:left="${textIndent(level)}" w:hanging="360"/></w:pPr></w:lvl>`,
  );
  return `<w:abstractNum w:abstractNumId="${id}"><w:multiLevelType w:val="hybridMultilevel"/>${levels.join('')}</w:abstractNum>`;
}

/** The list of bullets and the numbered lists, each of which begins at a number of its own. */
export function numberingXml(numbered: { level: number; start: number }[]): string {
  const lists = numbered.length ? numbered : [{ level: 0, start: 1 }];
  const instances = lists.map(
    ({ level, start }, i) => `<w:num w:numId="${i + 2}"><w:abstractNumId w:val="1"/>\
<w:lvlOverride w:ilvl="${level}"><w:startOverride w:val="${start}"/></w:lvlOverride></w:num>`,
  );
  return `${DECLARATION}<w:numbering xmlns:w="${WORD}">\
${listDefinition(0, 'bullet', (level) => BULLETS[level % 3]!)}${listDefinition(1, 'decimal', (level) => `%${level + 1}.`)}\
<w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>${instances.join('')}</w:numbering>`;
}
