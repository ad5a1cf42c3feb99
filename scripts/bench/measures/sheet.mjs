/*
 * Builds a workbook in the page, times how long the office screen takes to open it as a file, then
 * types into the open sheet while the main thread is traced. The modules come through a special
 * build whose `door.js` exports them, so the service restarts with that build before the browser
 * visits it. The typing continues in the sheet that the first part left open.
 */
import { buildWithDoor } from '../door.mjs';
import { line } from '../report.mjs';
import { tasksIn } from '../tasks.mjs';
import { DESK } from '../world.mjs';

const ROWS = 100_000;

/** Opening a long spreadsheet, and typing into it. */
export default async function sheet({ browser, serve, visit }) {
  await serve(await buildWithDoor('views/office/screens.ts', 'office/book/index.ts', 'office/xlsx/index.ts'));
  const { page, close } = await visit(DESK);
  const opened = await page.evaluate(async (rows) => {
    const { newBook, openOffice, writeXlsx } = await import('/web/door.js');
    const book = newBook();
    for (let r = 0; r < rows; r++) {
      const cells = [
        { v: `Товар № ${r + 1}` },
        { v: (r % 97) + 0.5 },
        { v: r % 31 },
        { f: `B${r + 1}*C${r + 1}` },
        { v: `Склад ${r % 7}` },
      ];
      for (const [c, cell] of cells.entries()) book.sheets[0].cells.put(c, r, cell);
    }
    // Writing the file comes before the clock starts, so the time covers `openOffice` alone.
    const blob = await writeXlsx(book);
    const start = performance.now();
    await openOffice({ name: 'Прайс.xlsx', blob });
    return performance.now() - start;
  }, ROWS);
  line('a spreadsheet of 100,000 rows with formulas opens', 'at most 5 s', `${(opened / 1000).toFixed(2)} s`);

  await page.getByRole('gridcell', { name: 'Товар № 3', exact: true }).click();
  const tasks = await tasksIn(browser, page, async () => {
    // Tab moves along row 3, from A3 to E3. C3 sums a column whose D3 is still B3*C3, a circle
    // that ends when 7777 replaces that formula. E3 then gives 7777 * 2 = 15 554, the cell awaited
    // below.
    for (const text of ['M8x40', '12,5', '=СУММ(D1:D100000)', '7777', '=D3*2']) {
      await page.keyboard.type(text);
      await page.keyboard.press('Tab');
    }
    await page.getByRole('gridcell', { name: '15 554', exact: true }).waitFor();
  });
  line('its longest task while one writes there', 'at most 50 ms', `${Math.max(...tasks).toFixed(1)} ms`);
  await close();
}
