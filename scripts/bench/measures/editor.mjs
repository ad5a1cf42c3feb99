import { line, median } from '../report.mjs';
import { tasksIn } from '../tasks.mjs';
import { DESK } from '../world.mjs';

const LINES = 5000;
/** A line of 40 characters, with a string and a comment. */
const lineOf = (at) => `  ctx.reply('Ответ ${at}', { n: 1 }); // да`.slice(0, 39).padEnd(39);

/** Typing in a program of 200,000 characters. */
export default async function editor({ serve, browser, visit }) {
  const { db } = await serve();
  const { page, close } = await visit(DESK);
  await page.getByRole('button', { name: /^Настройки/ }).click();
  await page.getByRole('button', { name: 'Мои боты' }).click();
  await page.getByRole('button', { name: db.one`SELECT name FROM users WHERE id = (SELECT min(bot_id) FROM bot_projects)`.name }).click();
  await page.getByRole('button', { name: 'Студия разработчика' }).click();
  const field = page.getByRole('textbox', { name: 'main.js' });
  await field.evaluate(
    (element, text) => {
      element.value = text;
      element.dispatchEvent(new Event('input'));
    },
    Array.from({ length: LINES }, (_, at) => lineOf(at)).join('\n'),
  );

  const tasks = [];
  for (const part of [0, 0.5, 1]) {
    await field.evaluate(
      (element, place) => {
        element.focus();
        element.setSelectionRange(place, place);
      },
      LINES * 40 * part,
    );
    // The editor scrolls to the caret first.
    await page.keyboard.press('End');
    await page.getByText(`'Ответ ${Math.min(LINES * part, LINES - 1)}'`).waitFor();
    const typed = await tasksIn(browser, page, async () => {
      await page.keyboard.type('const a = [');
      await page.keyboard.press('Enter');
      await page.keyboard.type("'b', // c");
      await page.keyboard.press('Backspace');
    });
    tasks.push(...typed);
  }
  const long = tasks.filter((task) => task > 4);
  line(
    'typing in a program of 200,000 characters: its longest task',
    'at most 50 ms',
    `${Math.max(...tasks).toFixed(1)} ms, the usual one ${median(long).toFixed(1)} ms`,
  );
  await close();
}
