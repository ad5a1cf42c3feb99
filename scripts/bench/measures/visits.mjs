/*
 * Checks in two ways whether the page keeps what it no longer needs: one conversation that
 * receives thousands of messages, and fifty conversations opened and closed in repeated rounds.
 * Both compare two readings of `held`, which collects garbage first, so what remains is still
 * referenced. The first reading comes after some work, not from an empty page.
 */
import { line } from '../report.mjs';
import { DESK, many, PHONE } from '../world.mjs';

/** What stays in memory after a long visit and after many short ones. */
export default async function visits({ visit, ilya }) {
  const { invite, say, groups } = await ilya();
  await longVisit(await visit(DESK), await invite('Поток'), say);
  await groups(50);
  await openAndClose(await visit(PHONE));
}

async function longVisit({ open, held, close }, chat, say) {
  const conversation = await open('Поток');
  // The closing text is sent after all the others are accepted, so its appearance shows that the
  // page has caught up. `many` sends 16 at a time, so the numbered lines may arrive out of order.
  const flood = async (count, end) => {
    await many(count, (i) => say(chat, `Строка ${i}`));
    await say(chat, end);
    await conversation.getByText(end).waitFor();
    return held();
  };
  const before = await flood(500, 'Пятьсот');
  const after = await flood(10_000, 'Десять тысяч');
  // The readings are taken at 501 and at 10,502 messages. A ratio near 1 means that the page
  // hardly grew.
  const times = (what) => (after[what] / before[what]).toFixed(2);
  line(
    'a chat left open for 10,000 messages, to 500 of them',
    'at most 2 times',
    `elements ${times('elements')}, memory ${times('heap')} times`,
  );
  await close();
}

async function openAndClose({ page, held, close }) {
  const round = async () => {
    await page.evaluate(async () => {
      const until = async (selector) => {
        while (!document.querySelector(selector)) await new Promise(requestAnimationFrame);
      };
      const rows = [...document.querySelectorAll('.chat-item')].filter((row) => row.textContent.includes('Группа'));
      for (const row of rows.slice(0, 50)) {
        row.click();
        // A page that is still closing may remain for a while as inert, so it is left out here and
        // in the next line.
        await until('.chat-page:not([inert]) :is(.msg, .sys)');
        document.querySelector('.chat-page:not([inert]) [data-back]').click();
      }
    });
    // Waits for the last page to go, or its elements and listeners would count as kept.
    await page.waitForFunction(() => !document.querySelector('.chat-page'));
    return held();
  };
  // The first rounds load modules that stay loaded.
  await round();
  const before = await round();
  const after = await round();
  const change = (what) => `${what} ${before[what]} → ${after[what]}`;
  line('opening and closing 50 conversations', 'no change', `${change('elements')}, ${change('listeners')}`);
  await close();
}
