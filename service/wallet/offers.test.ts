/*
 * Checks, for nine kinds of sale, that an order with the mark of an outdated card is refused
 * before money moves, and that the mark of the current card is accepted. An entry of `SALES`
 * prepares one sale between two new users and returns how to read the card, how to alter the offer
 * and where to order. The test at the end takes every entry through the same steps: read, alter,
 * order with the old mark, read again, order with the new one. A new kind of sale therefore needs
 * just another entry.
 */
import { expect, test } from 'vitest';
import type { BoostStatus } from '#common/records/boosts';
import type { OpenCreatorPack, OpenMarketPack } from '#common/records/packmarket';
import type { PremiumInfo } from '#common/records/premium';
import type { OpenStorePack } from '#common/records/shop';
import type { Chat, ChatSaleMedia, GiftCatalogItem, Message, MessageType, UploadResult, WalletInfo } from '#common/types';
import { changeMedia, post } from '../messages/posting';
import { newcomer, type Person, sampleOf, service, useService } from '../testing';

useService();

/** Something for sale to Boris: its card as he sees it, and a change that comes before he buys. */
interface Sale {
  /**
   * Has to ask the service anew on each call, since the test compares what it returns before and
   * after the change.
   */
  card: () => Promise<{ mark?: string } | undefined>;
  change: () => unknown;
  order: string;
  /**
   * Fields that the order needs besides the mark. They are the same in both orders, so that only
   * the mark differs.
   */
  more?: object;
}

async function upload({ token }: Person): Promise<string> {
  const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'image/png' };
  const answer = await fetch(`${service.url}/api/upload?name=a.png`, { method: 'PUT', headers, body: sampleOf('image/png') });
  return ((await answer.json()) as UploadResult).url;
}

/**
 * Numbers the usernames `offer_1`, `offer_2` and so on, so that no two cases ask for the same one.
 */
let channels = 0;
const channelOf = (owner: Person) =>
  owner.post<Chat>('/api/chats', { type: 'channel', title: 'Маяк', is_public: true, username: `offer_${++channels}` });
/** The media of the last message in their chat, as Boris sees it. */
const lastCard = (anna: Person, boris: Person) => async () =>
  (await boris.get<Message[]>(`/api/chats/${(await anna.chatWith(boris)).id}/messages`)).at(-1)?.media as { mark?: string };

const SALES: Record<string, (anna: Person, boris: Person) => Promise<Sale>> = {
  async 'a pack whose picture is another one'(anna, boris) {
    const { id } = await anna.post<OpenCreatorPack>('/api/creator/packs', { title: 'Ёжики', type: 'stickers' });
    const draw = async () => anna.post<{ id: number }>(`/api/creator/packs/${id}/items`, { url: await upload(anna), emoji: '🦔' });
    const first = await draw();
    // One request after the other: the pack has its price before it is listed.
    for (const change of [{ price: 100 }, { listed: true }]) await anna.ask('PATCH', `/api/creator/packs/${id}`, change);
    // The new picture is added before the old one is deleted, so the pack is never empty and again
    // holds one item at the end. Only the picture differs.
    const change = async () => {
      await draw();
      await anna.ask('DELETE', `/api/creator/items/${first.id}`);
    };
    return { card: () => boris.get<OpenMarketPack>(`/api/packmarket/${id}`), change, order: `/api/packmarket/${id}/buy` };
  },
  async 'a pack of the shop that costs more'(_, boris) {
    // The pack must cost something, or the last check of the test, that the balance went down,
    // would fail.
    const id = service.db.number`SELECT id FROM packs WHERE official AND price > 0`;
    const path = `/api/stickers/store/${id}`;
    // One more is enough, as `sameOffer` accepts no price above the one in the mark.
    const change = () => service.db.run`UPDATE packs SET price = price + 1 WHERE id = ${id}`;
    return { card: () => boris.get<OpenStorePack>(path), change, order: `${path}/add` };
  },
  async 'a subscription that costs more'(_, boris) {
    const card = async () => (await boris.get<PremiumInfo>('/api/premium')).plans[0];
    // The price of `m1` must be above the one on the first card, or the old mark would still pass,
    // but within the 1000 rubles that Boris has, or the second order would fail.
    const plans = { m1: { price: 400, enabled: true }, m3: { price: 900, enabled: true }, m12: { price: 3000, enabled: true } };
    const change = () => service.db.put('settings', { name: 'plans', value: JSON.stringify(plans) });
    return { card, change, order: '/api/premium/buy', more: { plan: 'm1' } };
  },
  async 'a gift that looks different'(anna, boris) {
    const card = async () => (await boris.get<GiftCatalogItem[]>('/api/gifts/catalog')).find(({ key }) => key === 'rose');
    // The price stays, so the refusal has to come from the part of the mark that covers `what`.
    const change = () => service.db.run`UPDATE gift_kinds SET name = 'Кактус' WHERE key = 'rose'`;
    return { card, change, order: '/api/gifts/send', more: { gift: 'rose', to_user_id: anna.me.id } };
  },
  async 'votes that end sooner'(anna, boris) {
    const { id } = await channelOf(anna);
    const card = async () => (await boris.get<BoostStatus>(`/api/boosts/chat/${id}`)).buy;
    const change = () => service.db.put('settings', { name: 'vote_days', value: '3' });
    return { card, change, order: `/api/boosts/chat/${id}/buy`, more: { count: 1 } };
  },
  async 'a paid channel with another name'(anna, boris) {
    const { id } = await channelOf(anna);
    await anna.post(`/api/chats/${id}/subprice`, { price: 100 });
    // A channel carries this mark as `sub_mark`; it is wrapped here into the form that the test
    // reads.
    const card = async () => ({ mark: (await boris.chat(id)).sub_mark });
    const change = () => anna.ask('PATCH', `/api/chats/${id}`, { title: 'Пустырь' });
    return { card, change, order: `/api/chats/${id}/subscribe`, more: { months: 1 } };
  },
  async 'a paid post with other words'(anna, boris) {
    const { id: chat } = await anna.chatWith(boris);
    const sent = { type: 'image', media: { url: await upload(anna) }, text: 'Закат', price: 10 };
    const { id } = await anna.post<Message>(`/api/chats/${chat}/messages`, sent);
    const change = () => anna.ask('PATCH', `/api/messages/${id}`, { text: 'Забор' });
    return { card: lastCard(anna, boris), change, order: `/api/messages/${id}/unlock` };
  },
  async 'a bill for more'(anna, boris) {
    const { id: chat_id } = await anna.chatWith(boris);
    const type: MessageType = 'invoice';
    const { id } = post(service, { chat_id, sender_id: anna.me.id, type, media: { title: 'Чай', amount: 50, status: 'pending' } });
    // Ten times the first sum, yet still within Boris's 1000 rubles, so that the second order can
    // be paid.
    return { card: lastCard(anna, boris), change: () => changeMedia(service, id, { amount: 500 }), order: `/api/invoices/${id}/pay` };
  },
  async 'a channel that was emptied'(anna, boris) {
    const { id } = await channelOf(anna);
    const said = await anna.say(id, 'Первая публикация');
    await anna.post(`/api/chats/${id}/ownership`, { user_id: boris.me.id, price: 100, hours: 24 });
    const card = lastCard(anna, boris);
    const change = () => anna.post('/api/messages/delete', { ids: [said.id], for_all: true });
    // The id of the sale is known only from the card posted in the conversation, so the card is
    // read once already here.
    return { card, change, order: `/api/chat-sales/${((await card()) as ChatSaleMedia).sale_id}/accept` };
  },
};

test.each(Object.entries(SALES))('nobody buys %s unseen', async (_, offer) => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { card, change, order, more } = await offer(anna, boris);
  const balance = async () => (await boris.get<WalletInfo>('/api/wallet')).balance;
  const before = await card();
  // Without a mark `sameOffer` has nothing to compare and lets the order through, so a missing one
  // is caught here first.
  expect(before?.mark).toEqual(expect.any(String));
  await change();
  const refused = await boris.ask<{ code: string; now?: Message }>('POST', order, { ...more, mark: before?.mark });
  // Compared together, so that a failure shows the status, the code and the balance at once. The
  // untouched 1000 proves that nothing was charged.
  expect([refused.status, refused.body.code, await balance()]).toEqual([409, 'offer_changed', 1000]);
  const now = await card();
  // Only some refusals bring the current card along; where one does, it must equal what a fresh
  // read returns.
  if (refused.body.now) expect(refused.body.now.media, 'the card in the conversation').toEqual(now);
  expect((await boris.ask('POST', order, { ...more, mark: now?.mark })).status).toBe(200);
  expect(await balance()).toBeLessThan(1000);
});
