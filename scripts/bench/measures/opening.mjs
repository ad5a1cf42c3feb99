import { line } from '../report.mjs';
import { tasksIn } from '../tasks.mjs';
import { PHONE } from '../world.mjs';

/** The animation of a screen is over after so many ms. */
const OPENED = 1200;

/** The longest task while a screen opens on a slow phone, for the first and the second time. */
export default async function opening({ browser, visit }) {
  const { page, close } = await visit(PHONE);
  const tab = (name) => page.locator('.navbar').getByRole('button', { name: new RegExp(`^${name}`) });
  const row = (name) => page.locator('.tab.active').getByText(name).first();
  const longestIn = async (target) => {
    const tasks = await tasksIn(browser, page, async () => {
      await target.tap();
      await page.waitForTimeout(OPENED);
    });
    return Math.max(...tasks) * 4;
  };
  const screens = {
    'the settings': ['Чаты', () => tab('Настройки')],
    'the own profile': ['Чаты', () => tab('Профиль')],
    'the wallet': ['Настройки', () => row('Кошелёк')],
    'the music': ['Настройки', () => row('Музыка')],
  };
  // By then, the application has loaded ahead what it wants to.
  await page.waitForTimeout(4000);
  for (const [name, [from, target]] of Object.entries(screens)) {
    const longest = [];
    for (let time = 0; time < 2; time++) {
      await tab(from).tap();
      await page.waitForTimeout(OPENED);
      longest.push(await longestIn(target()));
      const back = page.locator('.page.show [data-back]');
      if (await back.count()) await back.last().tap();
      await page.waitForTimeout(OPENED);
    }
    line(
      `opening ${name}, processor slowed 4 times: longest task`,
      'at most 50 ms',
      longest.map((ms) => `${ms.toFixed(0)} ms`).join(', again '),
    );
  }
  await close();
}
