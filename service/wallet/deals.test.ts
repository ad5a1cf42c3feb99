import { afterAll, expect, test, vi } from 'vitest';
import type { Chat, Message, StickerPack, UploadResult } from '#common/types';
import { type Sql, sql } from '../base/sql';
import { type Answer, ask, expectSoundBooks, newcomer, PASSWORD, Person, sampleOf, service, useService } from '../testing';
import type { AccountRow, DealRow, EntryRow } from './tables';

/**
 * People make random deals, leave chats and are thrown out; after each step everybody must have what is theirs. `SEED=7 STEPS=5000
 * npm test service/wallet/deals` repeats a run with more steps.
 */
// CI repeats the same run: what a new seed finds is for whoever runs the tests.
const SEED = Number(process.env.SEED || (process.env.CI ? 1 : Date.now() % 1_000_000));
const STEPS = Number(process.env.STEPS || 400);
const DAY = 86_400_000;

useService();
afterAll(() => void vi.useRealTimers());

let state = SEED;
/** A number below 1. The same seed gives the same sequence. */
function random(): number {
  state = (state + 0x6d2b79f5) | 0;
  let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
  mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
  return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
}
const upTo = (most: number): number => 1 + Math.floor(random() * most);
const one = <T>(all: readonly T[]): T => all[Math.floor(random() * all.length)];

let judge: Person;
const people: Person[] = [];
const isBanned = ({ me }: Person): boolean => !!service.db.get('account_bans', me.id);
const anybody = (but?: Person): Person => one(people.filter((person) => person !== but && !isBanned(person))) ?? people[0];
const anyOther = (): Person => one(people);

const anyOf = (found: Sql): number => one(service.db.values<number>`${found}`);
/** One of the people whose ids a query finds. */
const whoever = (found: Sql): Person => {
  const ids = service.db.values<number>`${found}`;
  return one(people.filter(({ me }) => ids.includes(me.id))) ?? anybody();
};
const channel = (): number => anyOf(sql`SELECT id FROM chats WHERE username LIKE 'deal_%'`);
const ownerOf = (chat: number): Person => whoever(sql`SELECT user_id FROM members WHERE chat_id = ${chat} AND role = 'owner'`);
const readerOf = (chat: number): Person => whoever(sql`SELECT user_id FROM members WHERE chat_id = ${chat} AND role <> 'owner'`);
const bot = (): number => anyOf(sql`SELECT id FROM users WHERE username LIKE 'deal%bot'`);
const masterOf = (bot: number): Person => whoever(sql`SELECT owner_id FROM users WHERE id = ${bot}`);
const pack = (): number => anyOf(sql`SELECT id FROM packs WHERE title = 'Ёжики'`);
/** Posts for sale, with their pictures. */
const posts = new Map<number, string>();

let names = 0;
async function picture({ token }: Person): Promise<string> {
  const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'image/png' };
  const answer = await fetch(`${service.url}/api/upload?name=a.png`, { method: 'PUT', headers, body: sampleOf('image/png', `${++names}`) });
  return ((await answer.json()) as UploadResult).url;
}

type Asked = [who: Person, request: string, body?: object];

/** The requests that people may make. Some are refused. */
const DEEDS: Record<string, () => Asked | Promise<Asked | undefined>> = {
  transfer: () => [anybody(), 'POST /api/wallet/transfer', { to_user_id: anyOther().me.id, amount: upTo(600) }],
  support: () => [anybody(), 'POST /api/wallet/donate', { chat_id: channel(), amount: upTo(100) }],

  async found() {
    const owner = anybody();
    const wanted = { type: 'channel', title: `Канал ${++names}`, is_public: true, username: `deal_${names}` };
    const { body } = await owner.ask<Chat>('POST', '/api/chats', wanted);
    return [owner, `POST /api/chats/${body.id}/subprice`, { price: upTo(150) }];
  },
  price(chat = channel()) {
    return [ownerOf(chat), `POST /api/chats/${chat}/subprice`, { price: one([0, upTo(150), upTo(150), upTo(150)]) }];
  },
  join: () => [anybody(), `POST /api/chats/${channel()}/join`],
  subscribe: () => [anybody(), `POST /api/chats/${channel()}/subscribe`, { months: one([1, 3, 12]) }],
  leave: (chat = channel()) => [readerOf(chat), `DELETE /api/chats/${chat}`],
  end: (chat = channel()) => [ownerOf(chat), `DELETE /api/chats/${chat}`, { for_all: true }],
  putOut: (chat = channel()) => [ownerOf(chat), `DELETE /api/chats/${chat}/members/${readerOf(chat).me.id}`],
  keepOut: (chat = channel()) => [ownerOf(chat), `POST /api/chats/${chat}/ban/${readerOf(chat).me.id}`],
  letIn: (chat = channel()) => [ownerOf(chat), `DELETE /api/chats/${chat}/ban/${anyOther().me.id}`],
  raise: (chat = channel()) => [ownerOf(chat), `POST /api/chats/${chat}/admins/${readerOf(chat).me.id}`, { admin: random() < 0.5 }],
  give(chat = channel()) {
    const confirm = service.db.get('chats', chat)?.title;
    return [ownerOf(chat), `POST /api/chats/${chat}/ownership`, { user_id: readerOf(chat).me.id, confirm }];
  },
  offer(chat = channel()) {
    return [ownerOf(chat), `POST /api/chats/${chat}/ownership`, { user_id: anybody().me.id, price: 9 + upTo(400), hours: 336 }];
  },
  accept(offer = anyOf(sql`SELECT max(id) FROM messages WHERE type = 'chat_sale'`)) {
    const both = sql`SELECT user_id FROM members JOIN messages USING (chat_id) WHERE messages.id = ${offer} AND user_id <> sender_id`;
    return [whoever(both), `POST /api/chat-sales/${offer}/accept`];
  },

  async post(chat = channel()) {
    const author = ownerOf(chat);
    const { body } = await author.ask<Chat>('POST', '/api/chats/private', { user_id: anybody(author).me.id });
    const url = await picture(author);
    const draft = { type: 'image', media: { url }, price: upTo(150) };
    const sent = await author.ask<Message>('POST', `/api/chats/${one([chat, chat, body.id])}/messages`, draft);
    if (sent.status === 200) posts.set(sent.body.id as number, url);
    return undefined;
  },
  unlock(id = anyOf(sql`SELECT id FROM messages WHERE price > 0 AND id IN (SELECT value FROM json_each(${[...posts.keys()]}))`)) {
    const pair = sql`SELECT user_id FROM members JOIN messages USING (chat_id) JOIN chats ON chats.id = chat_id WHERE messages.id = ${id} AND pair IS NOT NULL`;
    return [whoever(pair), `POST /api/messages/${id}/unlock`];
  },
  takeBack(id = one([...posts.keys()])) {
    return [whoever(sql`SELECT sender_id FROM messages WHERE id = ${id}`), 'POST /api/messages/delete', { ids: [id], for_all: true }];
  },

  giveaway(chat = channel()) {
    const prize = one([
      { kind: 'coins', prize: upTo(100) },
      { kind: 'gift', item: 'tea' },
      { kind: 'premium', item: 'm1' },
    ] as object[]);
    return [ownerOf(chat), `POST /api/chats/${chat}/giveaways`, { ...prize, winners: upTo(3), hours: upTo(700) }];
  },
  takePart(id = anyOf(sql`SELECT id FROM giveaways WHERE drawn IS NOT TRUE ORDER BY id DESC LIMIT 5`)) {
    return [readerOf(service.db.get('giveaways', id)?.chat_id ?? 0), `POST /api/giveaways/${id}/join`];
  },
  gift: () => [anybody(), 'POST /api/gifts/send', { to_user_id: anyOther().me.id, gift: one(['tea', 'rose', 'comet', 'diamond']) }],
  useGift(id = anyOf(sql`SELECT id FROM gifts ORDER BY id DESC LIMIT 10`)) {
    const owner = whoever(sql`SELECT user_id FROM gifts WHERE id = ${id}`);
    return [owner, `POST /api/gifts/${id}/${one(['convert', 'transfer'])}`, { to_user_id: anybody().me.id }];
  },

  async draw() {
    const author = anybody();
    const { body } = await author.ask<{ id: number }>('POST', '/api/creator/packs', { title: 'Ёжики', type: 'stickers' });
    await author.ask('POST', `/api/creator/packs/${body.id}/items`, { url: await picture(author), emoji: '🦔' });
    return [author, `PATCH /api/creator/packs/${body.id}`, { price: upTo(150), listed: true }];
  },
  collect: () => [anybody(), `POST /api/packmarket/${pack()}/buy`],
  endPack: (id = pack()) => [whoever(sql`SELECT owner_id FROM packs WHERE id = ${id}`), `DELETE /api/creator/packs/${id}`],
  bot: () => [anybody(), 'POST /api/mybots', { name: 'Бот', username: `deal${++names}bot` }],
  giveBot: (id = bot()) => [masterOf(id), `POST /api/mybots/${id}/transfer`, { to_user_id: anybody().me.id }],
  endBot: (id = bot()) => [masterOf(id), `DELETE /api/mybots/${id}`],
  votes: () => [anybody(), `POST /api/boosts/chat/${channel()}/buy`, { count: upTo(20) }],
  botVotes: () => [anybody(), `POST /api/boosts/bot/${bot()}/buy`, { count: upTo(20) }],
  shop: () => [anybody(), 'POST /api/shop/buy', { item: one(['mint', 'notebook', 'frame_ice']) }],
  premium: () => [anybody(), 'POST /api/premium/buy', { plan: 'm1', gift_to: one([undefined, anybody().me.id]) }],

  withdraw() {
    const who = whoever(sql`SELECT user_id FROM accounts WHERE balance - tied >= 25000`);
    const all = service.db.number`SELECT balance - tied FROM accounts WHERE user_id = ${who.me.id}`;
    return [who, 'POST /api/wallet/withdraw', { amount: all / 100, method: 'phone', card: '+79991234567' }];
  },
  decide(id = anyOf(sql`SELECT max(id) FROM withdrawals WHERE status = 'pending'`)) {
    return [judge, `POST /api/admin/withdrawals/${id}`, { action: one(['paid', 'paid', 'reject']) }];
  },
  correct: () => [judge, `POST /api/admin/users/${anyOther().me.id}/balance`, { amount: one([upTo(1000), upTo(1000), -upTo(500)]) }],
  purge: () => [judge, `POST /api/admin/users/${anyOther().me.id}/purge`, { posts: true }],
  ban: () => [judge, `POST /api/admin/users/${anybody().me.id}/ban`, { banned: true, reset_balance: random() < 0.5 }],
  async forgive() {
    const banned = people.find(isBanned);
    if (!banned) return undefined;
    const { me } = banned;
    await judge.post(`/api/admin/users/${me.id}/ban`, { banned: false });
    const { body } = await ask<{ token: string }>('POST', '/api/auth/login', { username: me.username, password: PASSWORD });
    people[people.indexOf(banned)] = new Person(me, body.token);
    return undefined;
  },
  async close() {
    const leaver = anybody();
    people[people.indexOf(leaver)] = await newcomer();
    return [leaver, 'DELETE /api/me', { password: PASSWORD }];
  },
  async time() {
    vi.setSystemTime(Date.now() + upTo(one([1, 4, 35]) * DAY));
    service.timers.begin();
    await expect.poll(() => service.db.number`SELECT count(*) FROM timers WHERE at <= ${Date.now()}`, { interval: 2 }).toBe(0);
    return undefined;
  },
};
/** How much more often these come than the others. */
const OFTEN = {
  ...{
    subscribe: 12,
    unlock: 6,
    takePart: 6,
    offer: 4,
    accept: 6,
    collect: 4,
    votes: 3,
    botVotes: 3,
    give: 3,
    keepOut: 3,
    putOut: 2,
    end: 2,
    endBot: 2,
  },
  ...{ correct: 6, time: 4, post: 4, giveaway: 3, withdraw: 4, decide: 4, bot: 2, forgive: 3 },
};
const NAMES = Object.keys(DEEDS).flatMap((name) => Array<string>(OFTEN[name as keyof typeof OFTEN] ?? 1).fill(name));

/** Kopecks that people can withdraw, have withdrawn or would get back. */
const free = (): number =>
  service.db.number`
    SELECT (SELECT total(balance - tied) FROM accounts WHERE user_id)
      + (SELECT total(paid - tied) FROM deals WHERE waits)
      + (SELECT total(amount) FROM withdrawals WHERE status <> 'rejected')`;

interface Before {
  /** The last row of `entries`. */
  entry: number;
  free: number;
  /** Deals for a time that isn't over, and not refunded. */
  open: DealRow[];
  /** Kopecks by user. */
  balances: Map<number, number>;
}
const now = (): Before => ({
  entry: service.db.number`SELECT max(id) FROM entries`,
  free: free(),
  open: service.db.all`SELECT * FROM deals WHERE back IS NULL AND until > ${Date.now()}`,
  balances: new Map(service.db.all<AccountRow>`SELECT * FROM accounts WHERE user_id`.map(({ user_id = 0, balance }) => [user_id, balance])),
});

/** Checks that everybody has what is theirs after a step of the `acting` people. */
function look(step: string, acting: number[], before: Before): void {
  const { db } = service;
  const none = (found: unknown[], what: string) => expect(found, `${what}: ${step}`).toEqual([]);
  expectSoundBooks(db);
  expect(db.number`SELECT balance FROM accounts WHERE name = 'ahead'`, step).toBe(db.number`SELECT total(paid) FROM deals WHERE waits`);

  // Tied money can't be withdrawn. The rest only grows by what the service pays out, and only shrinks by what it gets and by
  // refunds from sellers.
  const [came, went] = [sql`amount < 0`, sql`amount > 0`].map(
    (side) => db.number`
      SELECT total(abs(amount)) FROM entries JOIN accounts ON accounts.id = account_id
      WHERE entries.id > ${before.entry} AND name IN ('sales', 'fees', 'outside') AND ${side}`,
  );
  const returned = db.number`
    SELECT total(-amount) FROM entries JOIN accounts ON accounts.id = account_id
    WHERE entries.id > ${before.entry} AND user_id AND kind = 'refund' AND amount < 0`;
  expect(free(), `starting money can be withdrawn: ${step}`).toBeLessThanOrEqual(before.free + came);
  expect(free(), `earned money can only be spent: ${step}`).toBeGreaterThanOrEqual(before.free - went - returned);

  // Nobody loses money by what others do, except what they got from them.
  const taken = db.all<EntryRow>`
    SELECT entries.* FROM entries JOIN accounts ON accounts.id = account_id
    WHERE entries.id > ${before.entry} AND amount < 0 AND kind <> 'refund' AND user_id NOT IN (SELECT value FROM json_each(${acting}))`;
  none(taken, 'somebody else has paid');
  const overpaid = db.all`
    SELECT user_id, other_id, sum(amount) FROM entries JOIN accounts ON accounts.id = account_id
    WHERE user_id AND (kind LIKE '%_income' OR kind = 'refund' AND amount < 0) GROUP BY user_id, other_id HAVING sum(amount) < 0`;
  none(overpaid, 'somebody has given back what another got');
  const strangers = db.all<EntryRow>`
    SELECT entries.* FROM entries JOIN accounts ON accounts.id = account_id JOIN chats ON title = comment
    WHERE entries.id > ${before.entry} AND user_id AND kind = 'channel_sub_income'
      AND user_id <> (SELECT user_id FROM members WHERE chat_id = chats.id AND role = 'owner')`;
  none(strangers, 'somebody has got what was paid for another’s channel');

  // Whoever has paid for a time can use it, or has the rest of the money back.
  const here = sql`buyer_id IN (SELECT id FROM users WHERE gone IS NOT TRUE)`;
  const unread = db.all<DealRow>`
    SELECT * FROM deals
    WHERE kind = 'channel_sub' AND until > ${Date.now()} AND back IS NULL AND ${here}
      AND NOT EXISTS (
        SELECT 1 FROM subscriptions WHERE 'chat ' || chat_id = thing AND user_id = buyer_id AND subscriptions.until >= deals.until
          AND NOT EXISTS (SELECT 1 FROM bans WHERE bans.chat_id = subscriptions.chat_id AND bans.user_id = buyer_id))`;
  none(unread, 'somebody has paid for what they can’t read');
  const uncounted = db.all<DealRow>`
    SELECT * FROM deals
    WHERE title LIKE 'Голоса%' AND until > ${Date.now()} AND back IS NULL AND ${here}
      AND NOT EXISTS (SELECT 1 FROM boosts WHERE user_id = buyer_id AND thing IN ('chat ' || chat_id, 'bot ' || bot_id))`;
  none(uncounted, 'votes are gone, and their money');
  const ended = before.open.filter(({ id }) => db.get('deals', id)?.back !== undefined);
  const leftOf = ({ since = 0, until = 0, paid }: DealRow) =>
    since > Date.now() ? paid : Math.floor((paid * Math.max(until - Date.now(), 0)) / (until - since));
  for (const deal of ended) {
    // A seller without enough money refunds what is there.
    const owed = ended.filter(({ seller_id }) => seller_id === deal.seller_id).reduce((sum, one) => sum + leftOf(one), 0);
    if (deal.seller_id && owed > (before.balances.get(deal.seller_id) ?? 0)) continue;
    expect(db.get('deals', deal.id)?.back, `less came back than was left: ${step}`).toBeGreaterThanOrEqual(leftOf(deal) - 1);
  }
}

/** Checks that all buyers still have the pictures and stickers that they have paid for. */
async function lookAtBought(): Promise<void> {
  await expect.poll(() => service.db.number`SELECT count(*) FROM timers WHERE name = 'bought copied'`).toBe(0);
  for (const buyer of people) {
    if (isBanned(buyer)) continue;
    const packs = await buyer.get<StickerPack[]>('/api/stickers');
    for (const thing of service.db.values<string>`SELECT thing FROM deals WHERE thing LIKE 'pack %' AND buyer_id = ${buyer.me.id}`) {
      const [sticker] = packs.find(({ id }) => `pack ${id}` === thing)?.stickers ?? [];
      expect((await fetch(`${service.url}${sticker?.url}`)).status, `${buyer.me.id} has lost ${thing}, SEED=${SEED}`).toBe(200);
    }
    const bought = service.db.values<string>`
      SELECT thing FROM deals WHERE kind = 'paid_content' AND buyer_id = ${buyer.me.id} AND back IS NULL`;
    for (const thing of bought) {
      const url = posts.get(Number(thing.split(' ')[1]));
      const places = service.db.all<{ id: number; chat_id: number }>`SELECT id, chat_id FROM messages WHERE media ->> 'url' = ${url}`;
      const seen = await Promise.all(
        places.map(async ({ id, chat_id }) => {
          const { body } = await buyer.ask<Message<'image'>[]>('GET', `/api/chats/${chat_id}/messages?around=${id}`);
          return Array.isArray(body) && body.some(({ media }) => media?.url === url);
        }),
      );
      expect(seen, `${buyer.me.id} can’t see ${thing}, SEED=${SEED}`).toContain(true);
      expect((await fetch(service.url + url)).status).toBe(200);
    }
  }
}

test(`money and goods are where they belong, whatever people do (SEED=${SEED})`, async () => {
  judge = await newcomer();
  service.db.run`UPDATE users SET staff_role = 'admin' WHERE id = ${judge.me.id}`;
  for (let count = 0; count < 7; count++) people.push(await newcomer());
  vi.useFakeTimers({ now: Date.now(), toFake: ['Date'] });

  const counts: Record<string, number> = {};
  const tries = new Map<string, boolean[]>();
  for (let step = 0; step < STEPS; step++) {
    // There must always be some channels, and people need money that isn't tied.
    const name = step < 10 ? one(['found', 'correct']) : channel() ? one(NAMES) : 'found';
    const before = now();
    const [who, request = '', body] = (await DEEDS[name]()) ?? [];
    const [method, path] = request.split(' ');
    const told = `${name}, step ${step} of SEED=${SEED}: ${who?.me.id} ${request} ${JSON.stringify(body)}`;
    const answer: Answer<unknown> | undefined = who && (await who.ask(method, path, body));
    expect(answer?.status ?? 200, told).toBeLessThan(500);
    look(told, [who?.me.id ?? 0, ...(who === judge ? [Number(path.split('/')[4])] : [])], before);
    const done = !answer || answer.status === 200;
    tries.set(name, [...(tries.get(name) ?? []), done]);
    const result = `${name}: ${done ? 'done' : answer.body.error}`;
    counts[result] = (counts[result] ?? 0) + 1;
  }
  const never = [...tries].filter(([, all]) => all.length > 60 && !all.includes(true)).map(([name]) => name);
  expect(never, `these are always refused, SEED=${SEED}: the requests must have changed`).toEqual([]);
  await lookAtBought();
  if (process.env.STEPS) console.log(Object.entries(counts).sort());
});
