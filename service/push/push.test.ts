/*
 * Tests pushes from the event to the decrypted text. A small local server plays both the push
 * service and the browser: it holds the private key, opens what arrives and queues it, and next
 * hands out the letters in order of arrival. Many checks rely on this order, since an unwanted
 * push would come out before the expected one. The rest covers who owns a subscription and which
 * addresses are accepted.
 */
import { createDecipheriv, createECDH, createPublicKey, hkdfSync, randomBytes, verify } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import type { Chat } from '#common/types';
import { post } from '../messages/posting';
import { newcomer, type Person, service, useService } from '../testing';
import { encrypt } from './encrypt';

useService();

const bytes = (text: string) => Buffer.from(text, 'base64url');

test('a message is sealed as the example of the standard has it', () => {
  const keys = {
    p256dh: 'BCVxsr7N_eNgVRqvHtD0zTZsEc6-VV-JvLexhqUzORcxaOzi6-AYWXvTBHm4bjyPjs7Vd8pZGH6SRpkNtoIAiw4',
    auth: 'BTBZMqHH6r4Tts7J_aSIgg',
  };
  // With the salt and the private key fixed, the output is the same on each run and can be
  // compared as a whole. Otherwise both are random.
  const secret = bytes('yfWPiYE-n46HLnH0KqZOF1fJJU3MYrct3AELtAQ-oRw');
  const sealed = encrypt('When I grow up, I want to be a watermelon', keys, bytes('DGv6ra1nlYgDCS1FRnbzlw'), secret);
  expect(sealed.toString('base64url')).toBe(
    'DGv6ra1nlYgDCS1FRnbzlwAAEABBBP4z9KsN6nGRTbVYI_c7VJSPQTBtkgcy27mlmlMoZIIgDll6e3vCYLocInmYWAmS6TlzAC8wEqKK6PBru3jl7A_yl95bQpu6cVPTpK4Mqgkf1CXztLVBSt2Ks3oZwbuwXPXLWyouBWLVWGNWQexSgSxsj_Qulcy4a-fN',
  );
});

/** A browser together with its push server. */
async function browserOf(person: Person) {
  const own = createECDH('prime256v1');
  own.generateKeys();
  const auth = randomBytes(16);
  const letters: { payload: Record<string, unknown>; request: IncomingMessage }[] = [];
  // Read at each request, so giveUp changes the answer to later pushes only.
  let status = 201;
  let wake = () => {};
  const server = createServer(async (request, response) => {
    const parts: Buffer[] = [];
    for await (const part of request) parts.push(part);
    // The first 16 bytes are the salt. Four bytes of record size and one of key length follow,
    // then the sender's key of 65 bytes from 21 to 86, and the rest is sealed.
    const [salt, from, sealed] = [[0, 16], [21, 86], [86]].map(([start, end]) => Buffer.concat(parts).subarray(start, end));
    const derive = (key: Uint8Array, salted: Buffer, info: Buffer | string, length: number) =>
      new Uint8Array(hkdfSync('sha256', key, salted, info, length));
    // The browser's private key and the sender's public one give the same secret that encrypt got
    // from the opposite halves. The order of the keys in the info must match too: the browser's
    // first, then the sender's.
    const key = derive(own.computeSecret(from), auth, Buffer.concat([Buffer.from('WebPush: info\0'), own.getPublicKey(), from]), 32);
    const cipher = createDecipheriv(
      'aes-128-gcm',
      derive(key, salt, 'Content-Encoding: aes128gcm\0', 16),
      derive(key, salt, 'Content-Encoding: nonce\0', 12),
    );
    // GCM puts no tag into the text itself; encrypt appends it as the last 16 bytes. With a wrong
    // tag, final throws.
    cipher.setAuthTag(sealed.subarray(-16));
    const text = Buffer.concat([cipher.update(sealed.subarray(0, -16)), cipher.final()]);
    // The last byte of the opened text is the mark of the last record and not part of the JSON.
    letters.push({ payload: JSON.parse(text.subarray(0, -1).toString()), request });
    response.writeHead(status).end();
    wake();
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(() => void server.close());
  const keys = { p256dh: own.getPublicKey('base64url'), auth: auth.toString('base64url') };
  // The route refuses local addresses, so the subscription is made with a public one and the row
  // is pointed at the local server afterwards.
  const subscription = { endpoint: `https://push.example.com/${randomBytes(8).toString('hex')}`, keys };
  await person.post('/api/push/subscribe', { subscription });
  // The service only reaches the open internet, and hosts in BOTS_REACH.
  const at = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  // Adds to the value that is there, so that a second browser in the same test doesn't shut out
  // the first.
  process.env.BOTS_REACH = `${process.env.BOTS_REACH ?? ''} ${at}`;
  onTestFinished(() => void delete process.env.BOTS_REACH);
  const endpoint = `http://${at}/device`;
  service.db.run`UPDATE push_subscriptions SET endpoint = ${endpoint} WHERE endpoint = ${subscription.endpoint}`;
  return {
    endpoint,
    subscription,
    giveUp: () => {
      status = 410;
    },
    // The condition is checked again after each wake, and a letter that came before the call is
    // returned at once. There is a single wake function, so only one caller may wait at a time.
    async next() {
      while (!letters.length)
        await new Promise<void>((done) => {
          wake = done;
        });
      return letters.shift()!;
    },
  };
}

test('a browser is told of messages in words that only it can read, with the key of this service', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const phone = await browserOf(boris);
  const { id } = await anna.chatWith(boris);
  await anna.say(id, 'Ты **где**?');
  const { payload, request } = await phone.next();
  // The asterisks of the markup are gone from the body, and the title is the sender's name, as the
  // chat has just two people.
  expect(payload).toEqual({ title: anna.me.name, body: 'Ты где?', tag: `chat-${id}`, kind: 'message', chat_id: id });

  const { key } = await boris.get<{ key: string }>('/api/push/vapid');
  // The token is the first two parts of the JWT, which are what is signed; the claims are the
  // second of them. After the signature, k carries the public key.
  const [, token, claims, signature, sent] = /^vapid t=([^.]+\.([^.]+))\.([^,]+), k=(.+)$/.exec(request.headers.authorization!)!;
  expect(sent).toBe(key);
  expect(JSON.parse(bytes(claims).toString()).aud).toBe(new URL(phone.endpoint).origin);
  // Skips the leading byte of the point, then takes 32 bytes for x and the remaining 32 for y.
  const [x, y] = [bytes(key).subarray(1, 33), bytes(key).subarray(33)].map((part) => part.toString('base64url'));
  const known = createPublicKey({ key: { kty: 'EC', crv: 'P-256', x, y }, format: 'jwk' });
  // A JWT holds the signature as two plain numbers side by side, while Node expects DER unless
  // told otherwise.
  expect(verify('sha256', Buffer.from(token), { key: known, dsaEncoding: 'ieee-p1363' }, bytes(signature))).toBe(true);

  // No push comes for own and muted messages, nor for declined calls: the next one is that of the test.
  await boris.say(id, 'Еду');
  post(service, { chat_id: id, sender_id: anna.me.id, type: 'call', media: { status: 'declined' } });
  await boris.post<Chat>(`/api/chats/${id}/settings`, { muted: true });
  await anna.say(id, 'Жду');
  expect(await boris.post('/api/push/test')).toEqual({ sent: true });
  // Had one of the three messages above caused a push, it would be first in the queue and its kind
  // would differ.
  expect((await phone.next()).payload).toMatchObject({ kind: 'test' });
  // From now on the server answers 410, which means that the subscription is gone. The test push
  // then reports a failure, and the row must be deleted.
  phone.giveUp();
  expect(await boris.post('/api/push/test')).toEqual({ sent: false });
  expect(service.db.number`SELECT count(*) FROM push_subscriptions WHERE user_id = ${boris.me.id}`).toBe(0);
});

test('a browser is told of a call that rings, and when it rings no longer', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const phone = await browserOf(boris);
  await anna.listen();
  anna.send('call:start', { call_id: 'k', to: boris.me.id, video: false });
  expect((await phone.next()).payload).toMatchObject({ kind: 'call', tag: 'call-k', title: anna.me.name });
  anna.send('call:end', { call_id: 'k', reason: 'hangup' });
  expect((await phone.next()).payload).toMatchObject({ kind: 'over', tag: 'call-k' });

  // Joining a group call with another device ends the ringing, while the others talk on.
  const vera = await newcomer();
  const tablet = await browserOf(vera);
  const { id } = await anna.post<Chat>('/api/chats', { type: 'group', title: 'Поход', is_public: false, members: [vera.me.id] });
  const join = { chat_id: id, mode: 'call', video: false, lk: false } as const;
  anna.send('gcall:join', join);
  // The client names no call id for a group call, so the tag is kept here to compare with the push
  // that ends the ringing.
  const { tag } = (await tablet.next()).payload;
  await vera.listen();
  // Vera joins over her own connection, not from the tablet, yet the tablet must stop ringing.
  vera.send('gcall:join', join);
  expect((await tablet.next()).payload).toMatchObject({ kind: 'over', tag });
});

test('of a chat with topics, a browser learns which message it was', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const phone = await browserOf(boris);
  const { chat } = await anna.post<{ chat: Chat }>('/api/servers', {
    title: 'Маяк',
    template: 'empty',
    is_public: true,
    username: 'push_light',
  });
  await boris.post(`/api/chats/${chat.id}/join`);
  const { id } = await anna.say(chat.id, 'Кто на вахте?');
  // The chat has topics, so the payload holds the message id that is missing for the chat of two
  // above.
  expect((await phone.next()).payload).toMatchObject({ chat_id: chat.id, message_id: id });
});

test('a browser belongs to whoever is signed in there; addresses inside the house are refused', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { subscription } = await browserOf(anna);
  const owners = () => service.db.values`SELECT user_id FROM push_subscriptions WHERE endpoint = ${subscription.endpoint}`;
  // browserOf has moved its row to the local address, so the public endpoint has to be registered
  // again before Boris takes it over.
  await anna.post('/api/push/subscribe', { subscription });
  await boris.post('/api/push/subscribe', { subscription });
  expect(owners()).toEqual([boris.me.id]);
  // Anna knows the endpoint but no longer owns it, so her request changes nothing.
  await anna.post('/api/push/unsubscribe', { endpoint: subscription.endpoint });
  expect(owners()).toEqual([boris.me.id]);
  // The subscription belongs to a session and must go when that session ends.
  await boris.post('/api/auth/logout');
  expect(owners()).toEqual([]);
  // In turn: no encryption, a name without a dot, an IPv4 and an IPv6 address, a local ending and
  // no URL at all. The address is compared along with the status, so a failure shows which one got
  // through.
  for (const endpoint of [
    'http://push.example.com/a',
    'https://localhost/a',
    'https://10.0.0.1/',
    'https://[::1]/',
    'https://nas.local/',
    'a',
  ])
    expect([endpoint, (await anna.ask('POST', '/api/push/subscribe', { subscription: { ...subscription, endpoint } })).status]).toEqual([
      endpoint,
      400,
    ]);
});

test('a name of the open network that leads into the house opens no door there', async () => {
  const anna = await newcomer();
  const phone = await browserOf(anna);
  // Proves that the device can be reached at first, so the later false comes from the changed
  // setting and address and not from a broken server.
  expect(await anna.post('/api/push/test')).toEqual({ sent: true });
  await phone.next();
  delete process.env.BOTS_REACH;
  // The name localhost leads to the same machine as the number did. The row is changed directly,
  // because the subscribe route would refuse this address.
  const inside = phone.endpoint.replace('127.0.0.1', 'localhost');
  service.db.run`UPDATE push_subscriptions SET endpoint = ${inside} WHERE endpoint = ${phone.endpoint}`;
  expect(await anna.post('/api/push/test')).toEqual({ sent: false });
});

test('who goes to an event hears of it with the application closed, and finds it there later', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const phone = await browserOf(boris);
  const { chat } = await anna.post<{ chat: Chat }>('/api/servers', {
    title: 'Гавань',
    template: 'empty',
    is_public: true,
    username: 'push_haven',
  });
  await boris.post(`/api/chats/${chat.id}/join`);
  // The event first lies an hour ahead and is moved to 15 minutes from now after Boris has signed
  // up, so the test needn't wait.
  const event = { title: 'Регата', starts_at: Date.now() + 3_600_000, place: '', description: '' };
  const { id } = await anna.post<{ id: number }>(`/api/servers/${chat.id}/events`, event);
  await boris.post(`/api/servers/${chat.id}/events/${id}/rsvp`, { going: true });
  service.db.run`UPDATE server_events SET starts_at = ${Date.now() + 15 * 60_000} WHERE id = ${id}`;
  // A time of 0 makes the reminder overdue, so it is run once the timers begin. The key joins the
  // event's id and the word soon.
  service.db.run`UPDATE timers SET at = 0 WHERE name = 'server event' AND key = ${`${id} soon`}`;
  service.timers.begin();
  const { body, chat_id } = (await phone.next()).payload;
  expect(body).toMatch(/^📅 Регата — через 15 минут\s+Сервер «Гавань»$/);
  // The reminder is also a message in the chat that the push names, so it waits there unread.
  expect((await boris.chat(chat_id as number)).unread).toBe(1);
});
