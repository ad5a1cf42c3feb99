import type { Cell } from '../../book';

const NAMESPACE = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';
const PLAIN = '<xf numFmtId="0" fontId="0" fillId="0" borderId="0"';

/** The styles of a workbook, one for each pair of bold and fill that its cells turn out to have. */
export class StyleTable {
  /** The number of each pair. */
  private readonly numbers = new Map<string, number>();
  private readonly styles = [`${PLAIN} xfId="0"/>`];
  private readonly fills = ['<fill><patternFill patternType="none"/></fill>', '<fill><patternFill patternType="gray125"/></fill>'];
  private readonly colours = new Map<string, number>();

  /** The number of a cell's style; 0 when it has no look of its own. */
  numberOf({ b, bg }: Cell): number {
    if (!b && !bg) return 0;
    const pair = `${b ?? 0}${bg ?? ''}`;
    const known = this.numbers.get(pair);
    if (known) return known;
    const fill = bg ? this.fillOf(bg.slice(1).toUpperCase()) : 0;
    const applied = (b ? ' applyFont="1"' : '') + (fill ? ' applyFill="1"' : '');
    this.styles.push(`<xf numFmtId="0" fontId="${b ?? 0}" fillId="${fill}" borderId="0" xfId="0"${applied}/>`);
    this.numbers.set(pair, this.styles.length - 1);
    return this.styles.length - 1;
  }

  private fillOf(colour: string): number {
    const known = this.colours.get(colour);
    if (known) return known;
    const pattern = `<fgColor rgb="FF${colour}"/><bgColor indexed="64"/>`;
    this.fills.push(`<fill><patternFill patternType="solid">${pattern}</patternFill></fill>`);
    this.colours.set(colour, this.fills.length - 1);
    return this.fills.length - 1;
  }

  toXml(): string {
    const font = '<sz val="11"/><name val="Calibri"/>';
    return `<styleSheet xmlns="${NAMESPACE}">${[
      `<fonts count="2"><font>${font}</font><font><b/>${font}</font></fonts>`,
      `<fills count="${this.fills.length}">${this.fills.join('')}</fills>`,
      '<borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders>',
      `<cellStyleXfs count="1">${PLAIN}/></cellStyleXfs>`,
      `<cellXfs count="${this.styles.length}">${this.styles.join('')}</cellXfs>`,
      '<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles>',
    ].join('')}</styleSheet>`;
  }
}
