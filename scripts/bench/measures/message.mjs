import { line, median } from '../report.mjs';
import { tasksIn } from '../tasks.mjs';
import { DESK } from '../world.mjs';

/** The animation of a new row is over after so many ms. */
const MOVED = 600;

/** What one incoming message costs with its animation, and which rows it changes. */
export default async function message({ browser, visit, ilya }) {
  const { group, groups, say } = await ilya();
  const few = await group('Малая', 50);
  const many = await group('Большая', 1000);
  const { page, open, close } = await visit(DESK);

  /** Scrolls the chat list up, since rows above the visible part aren't drawn. */
  const toTop = () => page.evaluate(() => document.querySelector('.chat-item').closest('.tab').scrollTo(0, 0));

  const costOf = async (title, chat) => {
    // New groups are on top of the list until this one has a message.
    await say(chat, 'Начали');
    await toTop();
    await page.locator('.chat-item', { hasText: title }).filter({ hasText: 'Начали' }).waitFor();
    const conversation = await open(title);
    const workIn = async (run) => (await tasksIn(browser, page, run)).reduce((sum, ms) => sum + ms, 0);
    const costs = [];
    for (let i = 0; i < 30; i++) {
      const nothing = await workIn(() => page.waitForTimeout(MOVED));
      const work = await workIn(async () => {
        await say(chat, `Раз-${i}.`);
        await page.waitForTimeout(MOVED);
      });
      costs.push(work - nothing);
    }
    await conversation.getByText('Раз-29.').waitFor();
    return median(costs);
  };

  const rowsOf = async (title, chat) => {
    const conversation = await open(title);
    const watch = await page.evaluateHandle(() => {
      const drawn = { 'chat-item': new Set(), msg: new Set() };
      const note = (node) => {
        const row = (node.nodeType === Node.ELEMENT_NODE ? node : node.parentElement)?.closest('.chat-item, .msg');
        if (row) drawn[row.classList[0]].add(row.dataset.id);
      };
      const observer = new MutationObserver((records) => {
        for (const { target, addedNodes } of records) for (const node of [target, ...addedNodes]) note(node);
      });
      observer.observe(document, { childList: true, characterData: true, subtree: true });
      return { drawn: Object.values(drawn), observer };
    });
    const rows = [0, 0];
    for (let i = 0; i < 20; i++) {
      await say(chat, `Ещё-${i}.`);
      await conversation.getByText(`Ещё-${i}.`).waitFor();
      const counts = await watch.evaluate(async ({ drawn }) => {
        await new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
        return drawn.map((ids) => {
          const { size } = ids;
          ids.clear();
          return size;
        });
      });
      counts.forEach((count, list) => {
        rows[list] = Math.max(rows[list], count);
      });
    }
    await watch.evaluate(({ observer }) => observer.disconnect());
    return rows;
  };

  const small = await costOf('Малая', few);
  await groups(1000);
  const large = await costOf('Большая', many);
  const [chats, conversation] = await rowsOf('Большая', many);
  line(
    'one message, 1,000 chats and messages: rows it draws',
    '1 in each list',
    `${chats} in the chats, ${conversation} in the conversation`,
  );
  line('its work, movement included', 'at most 12 ms', `${large.toFixed(1)} ms (${small.toFixed(1)} with 20 chats and 50 messages)`);
  await close();
}
