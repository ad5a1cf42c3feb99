/*
 * Compares how long a phone takes to open two servers of different size, then looks for long
 * main-thread tasks while the larger one is swiped. `fill` writes both straight into the database
 * of the running service before the browser signs in. Each round reloads the page, opens one
 * server, and goes back, so the two are timed in turns under the same conditions. The medians
 * become one ratio, and the closing scroll measurement starts from the chat list that the last
 * `back` returned to.
 */
import { line, median, ratio } from '../report.mjs';
import { tasksIn } from '../tasks.mjs';
import { PHONE } from '../world.mjs';

const ROUNDS = 7;

/** Makes a server with so many members, and channels in categories of ten. */
function fill(db, title, members, channels) {
  const anya = db.number`SELECT id FROM users WHERE username = 'anya'`;
  db.transaction(() => {
    // `channels` has to be at least ten, or there is no category for the topics below to take a
    // name from. 200 channels give 20 categories.
    const categories = Array.from({ length: channels / 10 }, (_, at) => ({ name: `Категория ${at}` }));
    const { id: chat_id } = db.add('chats', { type: 'group', title, forum: true, server: true, categories, general: { position: 1 } });
    db.add('members', { chat_id, user_id: anya, role: 'owner', read: 0 });
    // Starts at 1 because `general` holds position 1: for 10 channels this adds 9 topics, at
    // positions 2 to 10.
    for (let at = 1; at < channels; at++)
      db.add('topics', {
        chat_id,
        title: `канал-${at}`,
        kind: at % 3 ? 'text' : 'voice',
        category: categories[at % categories.length].name,
        position: at + 1,
      });
    // Anya is already a member, so 10 members means 9 new users. The chat id in the username keeps
    // the members of the two servers apart.
    for (let at = 1; at < members; at++) {
      const { id: user_id } = db.add('users', { username: `m${chat_id}_${at}`, name: `Участник ${at}`, color: at % 8 });
      db.add('members', { chat_id, user_id, role: 'member', read: 0 });
    }
  });
}

/** A server with 10,000 members and 200 channels, compared with a small one. */
export default async function servers({ browser, serve, visit }) {
  const { db } = await serve();
  fill(db, 'Малый маяк', 10, 10);
  fill(db, 'Большой маяк', 10_000, 200);
  const { page, swipe, close } = await visit(PHONE);
  const open = async (title) => {
    const row = page.locator('.chat-item', { hasText: title });
    await row.waitFor();
    // The clock runs inside the page, so the round trips of the test driver are not counted. The
    // check repeats once a frame, which is also the precision of the result.
    const took = await row.evaluate(async (element) => {
      const began = performance.now();
      element.click();
      while (!document.querySelector('.srv-row')) await new Promise(requestAnimationFrame);
      return performance.now() - began;
    });
    await page.waitForTimeout(600);
    return took;
  };
  const back = async () => {
    await page.locator('.srv [data-back]').tap();
    await page.locator('.srv').waitFor({ state: 'detached' });
  };
  const times = { 'Малый маяк': [], 'Большой маяк': [] };
  for (let round = 0; round <= ROUNDS; round++)
    for (const title in times) {
      // After a reload, nothing is drawn from memory.
      await page.reload();
      await page.getByRole('button', { name: /^Чаты/ }).tap();
      const took = await open(title);
      // Round 0 only warms up and is dropped, which leaves seven times for each server.
      if (round) times[title].push(took);
      await back();
    }
  const [small, large] = Object.values(times).map(median);
  line('opening a server of 10,000 members and 200 channels, to a small one', 'at most 1.5 times', ratio(large, small));

  await open('Большой маяк');
  const longest = Math.max(...(await tasksIn(browser, page, () => swipe(20, 700, 200)))) * 4;
  line('scrolling 200 channels, processor slowed 4 times: longest task', 'at most 50 ms', `${longest.toFixed(0)} ms`);
  await close();
}
