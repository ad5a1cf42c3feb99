/*
 * Has Ilya fill a group with stickers over the API, then opens it on a phone again and again and
 * records the longest main-thread task of each scroll. Every round leaves the conversation before
 * the next, so each begins with a newly opened one. The best round is printed first, with the
 * middle and worst beside it.
 */
import { line, median } from '../report.mjs';
import { tasksIn } from '../tasks.mjs';
import { PHONE } from '../world.mjs';

const COUNT = 60;
const ROUNDS = 7;

/** Scrolling past animated stickers on a phone with a four times slower processor. */
export default async function stickers({ browser, visit, ilya }) {
  const { invite, send, say, packs } = await ilya();
  const [{ stickers }] = await packs();
  const chat = await invite('Наклейки');
  // Each message is awaited, so they arrive in order, and the remainder starts the pack over when
  // it has fewer than 60 stickers.
  for (let i = 0; i < COUNT; i++) await send(chat, { type: 'sticker', media: stickers[i % stickers.length] });
  await say(chat, 'Вот и все');
  const { page, open, swipe, close } = await visit(PHONE);

  const longest = [];
  for (let i = 0; i < ROUNDS; i++) {
    const conversation = await open('Наклейки');
    await conversation.locator('.stk.ok').last().waitFor();
    const tasks = await tasksIn(browser, page, async () => {
      // The finger moves down first, towards older messages, and then back to the newest.
      await swipe(20, 200, 700);
      await swipe(20, 700, 200);
    });
    // Four times the processor time, which depends less on other programs than real throttling.
    longest.push(Math.max(...tasks) * 4);
    await page.locator('.chat-page [data-back]').tap();
    await conversation.waitFor({ state: 'detached' });
  }
  const [best, middle, worst] = [Math.min(...longest), median(longest), Math.max(...longest)].map((value) => value.toFixed(0));
  line(
    `scrolling past ${COUNT} moving stickers, slowed 4 times: longest task`,
    'at most 50 ms',
    `${best} ms (${ROUNDS} rounds, the middle one ${middle}, the worst ${worst})`,
  );
  await close();
}
