/*
 * Four users keep ordering from one bot while its script is republished, its processes are killed
 * and the service is stopped and started. Requests are repeated until they get through, so orders
 * go on across each interruption. Afterwards three records must agree: the orders sent, the bot's
 * replies and its own storage. The counting waits until no updates are pending, as replies may lag
 * behind.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from './local';

/**
 * The number is taken before the reply and the text stored after it, so a stop in between would
 * show as a gap, a duplicate or a missing record.
 */
const SCRIPT = `
bot.on('message', async (ctx) => {
  const number = bot.storage.incr('orders');
  await ctx.reply('Принят №' + number);
  bot.storage.set('order ' + number, ctx.text);
});`;

interface Message {
  id: number;
  text: string;
  sender?: { id: number };
}

test('a bot answers and counts each order once, whatever ends it meanwhile', async ({ service }) => {
  test.setTimeout(180_000);
  /** Repeats a request while the service restarts, as the client does. */
  const asking = (token: string) =>
    async function ask<T>(method: string, path: string, body?: object): Promise<T> {
      const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` };
      for (;;) {
        const url = `http://${service.host}/api${path}`;
        const answer = await fetch(url, { method, headers, body: body && JSON.stringify(body) }).catch(() => undefined);
        // No answer at all, or status 429, leads to another try after 50 ms. Other failures end
        // the test with the server's text.
        if (answer?.ok) return answer.json();
        if (answer && answer.status !== 429) throw new Error(`${method} ${path}: ${await answer.text()}`);
        await pause(50);
      }
    };
  const logins = ['anya', 'ilya', 'viktor', 'sonya'];
  const [owner, ...others] = await Promise.all(logins.map(async (login) => asking(await service.tokenOf(login))));
  const bot = await owner<{ id: number }>('POST', '/mybots', { name: 'Заказы', username: 'orders_bot' });
  const path = `/mybots/${bot.id}`;
  const publish = async (version: number) => {
    // The version in the trailing comment makes the code differ with each publication.
    await owner('PUT', `${path}/script`, { code: `${SCRIPT} // ${version}` });
    await owner('POST', `${path}/script/start`, {});
  };
  await publish(0);

  let open = true;
  const buyers = [owner, ...others].map(async (ask, buyer) => {
    const chat = await ask<{ id: number }>('POST', '/chats/private', { user_id: bot.id });
    const orders: string[] = [];
    for (; open; await pause(80)) {
      const text = `Заказ ${buyer}.${orders.length}`;
      // The key stays the same when the request is repeated, and differs between a buyer's orders,
      // as the text holds their count.
      await ask('POST', `/chats/${chat.id}/messages`, { type: 'text', text, key: text });
      orders.push(text);
    }
    return { ask, chat, orders };
  });
  const shakes = [
    () => publish(1),
    () => service.killBots(),
    () => service.stop('SIGKILL').then(() => service.start()),
    () => publish(2),
    () => service.stop('SIGTERM').then(() => service.start()),
    () => publish(3),
  ];
  for (const shake of shakes) {
    await pause(900);
    await shake();
  }
  await pause(500);
  // The buyers see this flag after their current request, so an order under way is still finished
  // and recorded.
  open = false;

  const sold = await Promise.all(buyers);
  await expect.poll(async () => (await owner<{ pending_updates: number }>('GET', path)).pending_updates, { timeout: 90_000 }).toBe(0);
  const numbers: number[] = [];
  for (const { ask, chat, orders } of sold) {
    const answers: Message[] = [];
    // Pages go backwards, with the first id of a page as the next limit. The empty limit lets the
    // first round in; an empty page ends the loop.
    for (let page: Message[] = [], before = ''; page.length || !before; before = `&before=${page[0]?.id}`) {
      page = await ask<Message[]>('GET', `/chats/${chat.id}/messages?limit=50${before}`);
      answers.push(...page.filter(({ sender }) => sender?.id === bot.id));
    }
    expect(answers).toHaveLength(orders.length);
    numbers.push(...answers.map(({ text }) => Number(text.split('№')[1])));
  }
  const all = sold.flatMap(({ orders }) => orders);
  // Sorted numbers must be exactly 1 to n: a lost order leaves a gap, and one counted twice goes
  // beyond n.
  expect(numbers.sort((a, b) => a - b)).toEqual(all.map((_, at) => at + 1));
  const { out } = await owner<{ out: string }>('POST', `${path}/term`, { line: 'kv ls', cwd: '' });
  // Lines such as order 3 = "Заказ 1.0" match; the counter "orders" has no number after its name
  // and is passed over.
  const kept = [...out.matchAll(/^order \d+ = "(.*)"$/gm)].map(([, text]) => text);
  expect(kept.sort()).toEqual(all.sort());
});
