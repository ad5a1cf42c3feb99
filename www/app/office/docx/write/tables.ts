/*
 * Turns an HTML table into a WordprocessingML table with columns of equal width. The rows are
 * first laid out on a grid, where row spans get a placeholder in each further row they reach, and
 * then written cell by cell. The caller supplies the content of real cells through a callback.
 */
import { colorHex } from './format';

interface Cell {
  /** Missing where a cell from above reaches down. */
  element?: HTMLTableCellElement;
  /**
   * Counts grid columns from 0, not cells: after a cell with span 2 the next one is at 2.
   */
  column: number;
  span: number;
  merge?: 'restart' | 'continue';
}

const WIDTH = 9638;
const BORDERS = ['top', 'left', 'bottom', 'right', 'insideH', 'insideV']
  .map((side) => `<w:${side} w:val="single" w:sz="4" w:space="0" w:color="A6A6A6"/>`)
  .join('');
const PROPERTIES = `<w:tblPr><w:tblStyle w:val="TableGrid"/><w:tblW w:w="5000" w:type="pct"/><w:tblBorders>${BORDERS}</w:tblBorders></w:tblPr>`;

export function tableXml(table: HTMLTableElement, content: (cell: HTMLTableCellElement) => string): string {
  const rows = gridOf(table);
  // The last cell of a row tells its width, and `gridOf` leaves out rows without cells, so there
  // is one. Starting from 1 avoids a division by 0. With 3 columns each gets 3212, and a cell
  // across two gets 6424.
  const columns = rows.reduce((most, row) => Math.max(most, row.at(-1)!.column + row.at(-1)!.span), 1);
  const width = Math.floor(WIDTH / columns);
  let xml = `<w:tbl>${PROPERTIES}<w:tblGrid>${`<w:gridCol w:w="${width}"/>`.repeat(columns)}</w:tblGrid>`;
  for (const row of rows) {
    xml += '<w:tr>';
    for (const cell of row) xml += `<w:tc>${cellProperties(cell, width)}${cell.element ? content(cell.element) : '<w:p/>'}</w:tc>`;
    xml += '</w:tr>';
  }
  return rows.length ? `${xml}</w:tbl>` : '';
}

function cellProperties({ element, span, merge }: Cell, width: number): string {
  const fill = element && colorHex(element.style.backgroundColor);
  const properties = [
    `<w:tcW w:w="${width * span}" w:type="dxa"/>`,
    span > 1 && `<w:gridSpan w:val="${span}"/>`,
    merge && `<w:vMerge w:val="${merge}"/>`,
    fill && `<w:shd w:val="clear" w:color="auto" w:fill="${fill}"/>`,
  ];
  return `<w:tcPr>${properties.filter(Boolean).join('')}</w:tcPr>`;
}

/** The cells of each row by column. If a cell spans several rows, the format needs a cell in each of them. */
function gridOf(table: HTMLTableElement): Cell[][] {
  const grid: Cell[][] = [];
  /** Cells with a row span, by column, with the last row that they reach. */
  const reaching = new Map<number, { span: number; last: number }>();
  for (const [index, row] of [...table.rows].entries()) {
    const cells: Cell[] = [];
    let column = 0;
    const add = (cell: Omit<Cell, 'column'>) => {
      cells.push({ ...cell, column });
      column += cell.span;
    };
    const addReaching = () => {
      // A loop, as several spans may lie side by side. Ended spans stay in the map, so `last` must
      // be checked: a row span of 3 in row 0 has `last` 2 and fills rows 1 and 2.
      for (let from = reaching.get(column); from && from.last >= index; from = reaching.get(column))
        add({ span: from.span, merge: 'continue' });
    };
    for (const element of row.cells) {
      addReaching();
      const { colSpan: span, rowSpan } = element;
      // Must come before `add`, which moves `column` on.
      if (rowSpan > 1) reaching.set(column, { span, last: index + rowSpan - 1 });
      const above = continued(
        element,
        grid.at(-1)?.find((cell) => cell.column === column),
      );
      // Changes a cell that is already in the grid. One that is itself a continuation stays so,
      // which lets a merge run over many rows.
      if (above) above.merge ??= 'restart';
      add({ element, span, merge: above ? 'continue' : rowSpan > 1 ? 'restart' : undefined });
    }
    // For spans to the right of the row's last own cell.
    addReaching();
    if (cells.length) grid.push(cells);
  }
  return grid;
}

/** The cell above, if this one is only its continuation. */
const continued = (cell: HTMLTableCellElement, above: Cell | undefined): Cell | undefined =>
  cell.classList.contains('vm') && !cell.textContent!.trim() && above?.span === cell.colSpan ? above : undefined;
