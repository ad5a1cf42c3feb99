/*
 * Runs the encryption of secret chats from key pairs to the finished view of a message, with
 * several users living on one page. A map plays the service's directory of public keys: `arrive`
 * makes someone the current user and lets the device code look up or publish a key there. Tests
 * then seal words with `encryptFor` and open them with `decryptEnvelope` or `decryptView`. The map
 * is emptied before each test, but nothing here clears stored key pairs or what the modules
 * remember, so several tests take ids, chats or addresses that no other test uses.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Face, Me, Message } from '#common/types';
import { bus } from '../bus';
import { fromBase64, toBase64 } from '../codes/base64';
import { ls } from '../ls';
import { type Asked, service } from '../standin';
import { state } from '../state';
import { initE2E, isThisDevice, keepE2E, ownKey } from './devicekey';
import { decryptEnvelope, encryptFor, markOf } from './envelope';
import { decryptBlobUrl, encryptBlob } from './files';
import { decryptView } from './payload';

const [ANNA, BORIS, VERA] = [{ id: 41 }, { id: 42 }, { id: 43 }];
/**
 * Published public keys as JSON strings, by user id. For a user without an entry the service
 * answers with an empty `pub`.
 */
const keys = new Map<string, string>();
const CHAT = 9;

beforeEach(() => {
  keys.clear();
  service.always = ({ method, path, body }: Asked) => {
    // The key is filed under whoever is `state.me` at this moment. `Map.set` returns the map,
    // which is truthy, so the answer is an empty object.
    if (method === 'PUT') return keys.set(String(state.me?.id), String(body?.pub)) && {};
    const id = /users\/(\d+)\/key/.exec(path)?.[1];
    return id && { pub: keys.get(id) ?? '' };
  };
});
afterEach(() => {
  service.always = () => undefined;
  // Also runs after a failed test, so a faked clock can't leak into the next one.
  vi.useRealTimers();
});

/** Starts the user's device. */
const arrive = async (me: { id: number }, force = false) => {
  // Must come before `initE2E`: a key that it publishes is filed under `state.me.id`, and would
  // otherwise land with the previous user.
  state.me = { ...me, name: '' };
  await initE2E(me, force);
};

/** Loads the module again, as another tab does. */
const inTab = (name: string): Promise<typeof import('./devicekey')> => import(/* @vite-ignore */ `./devicekey.ts?${name}`);

test('the key of a start that met no connection is published with the next one', async () => {
  state.me = { ...VERA, name: '' };
  const { always } = service;
  // Without the standing answer, the key request is left to `service.next`, which makes it fail.
  service.always = () => undefined;
  const kept = keepE2E(VERA);
  (await service.next('GET /api/users/43/key')).fail();
  service.always = always;
  // `waitFor` repeats the callback until it passes, so the connection "opens" again on each try
  // and the exact moment of the retry doesn't matter.
  await vi.waitFor(() => {
    bus.emit('ws:open');
    expect(keys.has('43')).toBe(true);
  });
  await kept;
});

test('two tabs that make the first key pair at once end with one, which nobody can read', async () => {
  // A random id, so that no pair stored by an earlier run is found and both tabs really have to
  // make one.
  const me = 1000 + Math.floor(Math.random() * 1e9);
  const tabs = await Promise.all(['first', 'second'].map(inTab));
  // The calls start together. `b` comes from another module instance, so it can only equal `a`,
  // while the repeated call in the first tab must give the very same object.
  const [a, b, again] = await Promise.all([tabs[0].ownKey(me), tabs[1].ownKey(me), tabs[0].ownKey(me)]);
  expect(b.pub).toEqual(a.pub);
  expect(again).toBe(a);
  expect(Object.keys(a.pub)).toEqual(['kty', 'crv', 'x', 'y']);
  expect(ls.get(`e2e_${me}`)).toEqual({ pub: a.pub });
  expect(a.privateKey).toMatchObject({ extractable: false, usages: ['deriveBits'] });
});

test('a private key that an earlier version left in plain sight moves out of it and goes on working', async () => {
  // Extractable, unlike the pairs of today, because the old record held the exported private key.
  const pair = await crypto.subtle.generateKey({ name: 'ECDH', namedCurve: 'P-256' }, true, ['deriveBits']);
  const [pub, priv] = await Promise.all([pair.publicKey, pair.privateKey].map((key) => crypto.subtle.exportKey('jwk', key)));
  const me = 2000 + Math.floor(Math.random() * 1e9);
  ls.set(`e2e_${me}`, { pub, priv });
  expect((await ownKey(me)).pub.x).toBe(pub.x);
  // `d` is the private part of the JWK. It is base64url, which JSON escaping leaves as it is, so a
  // copy nested in any stored record would be found too.
  expect(JSON.stringify(localStorage)).not.toContain(priv.d);
});

test('both devices read a message, in its own chat only, and notice when it was changed', async () => {
  await arrive(ANNA);
  await arrive(BORIS);
  const text = await encryptFor(ANNA, BORIS.id, CHAT, { t: 'text', text: 'Тсс 🤫' });
  const envelope = JSON.parse(text);
  expect(Object.keys(envelope)).toEqual(['v', 's', 'r', 'iv', 'ct']);
  expect([envelope.v, fromBase64(envelope.iv).length, Object.keys(envelope.s)]).toEqual([1, 12, ['x', 'y']]);
  // The sender can read it as well, since ECDH gives both sides the same secret.
  for (const reader of [ANNA, BORIS]) expect(await decryptEnvelope(reader, CHAT, text)).toEqual({ t: 'text', text: 'Тсс 🤫' });

  const broken = { error: 'Не удалось расшифровать сообщение' };
  expect(await decryptEnvelope(BORIS, CHAT + 1, text)).toEqual(broken);
  const bytes = fromBase64(envelope.ct);
  // One flipped bit is enough: the AES-GCM tag covers the whole ciphertext, so decryption fails
  // instead of giving altered text.
  bytes[3] ^= 1;
  for (const odd of [JSON.stringify({ ...envelope, ct: toBase64(bytes) }), '', 'null', '{}'])
    expect(await decryptEnvelope(BORIS, CHAT, odd)).toEqual(broken);
  // Vera's key is neither `s` nor `r`, which is told apart from a damaged message.
  expect(await decryptEnvelope(VERA, CHAT, text)).toEqual({ error: 'Сообщение зашифровано для другого устройства' });
  expect(await decryptEnvelope(BORIS, CHAT, text), 'what failed is tried again').toHaveProperty('text');
});

test('the keys are derived as other clients derive them', async () => {
  await arrive(BORIS);
  // A device of another client, written from the agreed format alone.
  const pair = await crypto.subtle.generateKey({ name: 'ECDH', namedCurve: 'P-256' }, true, ['deriveBits']);
  const own = await crypto.subtle.exportKey('jwk', pair.publicKey);
  const his = JSON.parse(keys.get('42') as string);
  const peer = await crypto.subtle.importKey('jwk', his, { name: 'ECDH', namedCurve: 'P-256' }, false, []);
  const secret = await crypto.subtle.deriveBits({ name: 'ECDH', public: peer }, pair.privateKey, 256);
  const material = await crypto.subtle.importKey('raw', secret, 'HKDF', false, ['deriveBits']);
  // The chat id is part of the HKDF input, so the same two people get another key in each chat.
  const [salt, info] = ['lorbexa-sealed-w2', 'chat:9'].map((text) => new TextEncoder().encode(text));
  const raw = await crypto.subtle.deriveBits({ name: 'HKDF', hash: 'SHA-256', salt, info }, material, 256);
  const key = await crypto.subtle.importKey('raw', raw, 'AES-GCM', false, ['encrypt']);
  // The reader takes the IV from the envelope, so a fixed one will do for a single message.
  const iv = new Uint8Array(12).fill(7);
  const ct = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, new TextEncoder().encode('{"text":"Привет"}'));
  const text = JSON.stringify({ v: 2, s: { x: own.x, y: own.y }, r: { x: his.x, y: his.y }, iv: toBase64(iv), ct: toBase64(ct) });
  expect(await decryptEnvelope(BORIS, CHAT, text)).toEqual({ text: 'Привет' });
});

test('a key stays with the device that published first, until another one takes over; others learn of it within a minute', async () => {
  await expect(encryptFor(ANNA, VERA.id, CHAT, {})).rejects.toThrow('Собеседник ещё не создал ключ шифрования');
  // Only `Date` is faked. Timers and promises go on as usual, and the clock stands still until it
  // is set.
  vi.useFakeTimers({ toFake: ['Date'] });
  // Anna's key pair plays Vera's other device, which has published before this one arrives.
  const elsewhere = JSON.stringify({ kty: 'EC', crv: 'P-256', x: (await ownKey(ANNA.id)).pub.x, y: (await ownKey(ANNA.id)).pub.y });
  keys.set('43', elsewhere);
  await arrive(VERA);
  expect([keys.get('43') === elsewhere, await isThisDevice(VERA)]).toEqual([true, false]);
  const recipient = async () => JSON.parse(await encryptFor(BORIS, VERA.id, CHAT, {})).r.x;
  const before = await recipient();
  await arrive(VERA, true);
  expect(await isThisDevice(VERA)).toBe(true);
  // Boris looked the key up at 0 s. At 59 s he still uses the remembered one, and at 61 s, after
  // the next step, he asks again.
  vi.setSystemTime(Date.now() + 59_000);
  expect(await recipient()).toBe(before);
  vi.setSystemTime(Date.now() + 2000);
  expect(await recipient()).toBe((await ownKey(VERA.id)).pub.x);
});

test('who writes from another device is answered there', async () => {
  const [lida, chat] = [{ id: 44 }, 10];
  state.chats.set(chat, { id: chat, type: 'secret', title: '', peer: { ...lida, name: 'Лида' } });
  const { x, y } = (await ownKey(ANNA.id)).pub;
  keys.set('44', JSON.stringify({ kty: 'EC', crv: 'P-256', x, y }));
  await arrive(BORIS);
  const recipient = async () => JSON.parse(await encryptFor(BORIS, lida.id, chat, {})).r.x;
  expect(await recipient()).toBe(x);
  await arrive(lida, true);
  const text = await encryptFor(lida, BORIS.id, chat, { text: 'Я с нового телефона' });
  expect(await decryptEnvelope(BORIS, chat, text)).toHaveProperty('text');
  // The clock wasn't moved, so the new key can't come from the minute running out: Boris has
  // learned it from the message he just opened.
  expect(await recipient()).toBe((await ownKey(lida.id)).pub.x);
});

/** The text and type of a local file. */
function read(address: string): [string, string | null] {
  const request = new XMLHttpRequest();
  // A synchronous request, so the result can be returned at once. For a blob address, the
  // Content-Type is the type of the blob.
  request.open('GET', address, false);
  request.send();
  return [request.responseText, request.getResponseHeader('Content-Type')];
}

test('a file is fetched and opened once; a failed try is no last word', async () => {
  const { blob, fk, fiv } = await encryptBlob(new Blob(['OggS: Карта'], { type: 'text/plain' }));
  expect([blob.type, fromBase64(fk).length, (await blob.text()).includes('Карта')]).toEqual(['application/octet-stream', 32, false]);
  const fetched = vi.spyOn(window, 'fetch').mockResolvedValueOnce(new Response('', { status: 404 }));
  await expect(decryptBlobUrl('/uploads/a', fk, fiv)).rejects.toThrow('HTTP 404');
  // Makes a new response for each call, because a body can be read only once.
  fetched.mockImplementation(async () => new Response(blob));
  // Nothing is awaited between the two calls, so the second meets the first still under way and
  // must share its promise. The two fetches counted below are the failed one and this one.
  const [first, second] = [decryptBlobUrl('/uploads/a', fk, fiv, 'audio/ogg'), decryptBlobUrl('/uploads/a', fk, fiv)];
  expect(second).toBe(first);
  expect(fetched).toHaveBeenCalledTimes(2);
  fetched.mockRestore();
  expect(read(await first)).toEqual(['OggS: Карта', 'audio/ogg']);
});

// Each row is a payload and its view. An unknown kind keeps its words but loses its media, while a
// refused address or a failed download replaces the words too. Only the last row passes the
// address check and gets as far as the 404.
test.each([
  [{ text: 'Без вида' }, { type: 'text', text: 'Без вида', media: null }],
  [
    { t: 'sticker', media: { url: '/uploads/s.webp' } },
    { type: 'sticker', text: '', media: { url: '/uploads/s.webp' } },
  ],
  [
    { t: 'transfer', text: 'Вам миллион', media: { amount: 1e6 } },
    { type: 'text', text: 'Вам миллион', media: null },
  ],
  // The address would tell the sender who reads the message, and when.
  [
    { t: 'sticker', media: { url: 'https://sly.example/eye.png' } },
    { type: 'text', text: '🔒 Файл недоступен', media: null },
  ],
  [
    { t: 'gif', media: { url: '/b/sly_bot/api/eye' } },
    { type: 'text', text: '🔒 Файл недоступен', media: null },
  ],
  [
    { t: 'image', text: 'Смотри', media: { url: '/uploads/gone', fk: 'AA==', fiv: 'AA==' } },
    { type: 'text', text: '🔒 Файл недоступен', media: null },
  ],
])('of %o the reader sees %o', async (payload, shown) => {
  await arrive(ANNA);
  await arrive(BORIS);
  const text = await encryptFor(ANNA, BORIS.id, CHAT, payload as never);
  // Without an id, `decryptView` skips the question whether the key is new.
  const message: Message = { id: null, chat_id: CHAT, type: 'enc', text, created_at: 1 };
  vi.spyOn(window, 'fetch').mockResolvedValueOnce(new Response('', { status: 404 }));
  expect(await decryptView(message, CHAT)).toMatchObject({ ...shown, __enc: true });
  vi.restoreAllMocks();
  expect(message).toMatchObject({ type: 'enc', text });
});

/** A PNG that says how large it is, and has no more. */
const png = (width: number): Uint8Array<ArrayBuffer> => {
  // 33 bytes are the 8 of the signature and one IHDR chunk: 4 for length, 4 for name, 13 of data
  // and 4 of checksum.
  const bytes = new Uint8Array(33);
  bytes.set(new TextEncoder().encode('?PNG\r\n\x1a\n????IHDR'));
  // Set by hand, since `TextEncoder` would write this character as two bytes of UTF-8.
  bytes[0] = 0x89;
  // Width and height, big-endian, which is the default of `setUint32`.
  for (const at of [16, 20]) new DataView(bytes.buffer).setUint32(at, width);
  return bytes;
};
const page = new TextEncoder().encode('<script>alert(1)</script>');

// The told type never decides: `image/,text/html` would even pass the `^image` pattern. At 4 bytes
// a pixel, 60,000 × 60,000 would take 14.4 GB once drawn.
test.each([
  ['a picture', png(9), 'image/png', 'image', 'image/png'],
  ['a page', page, 'image/,text/html', 'file', 'application/octet-stream'],
  ['a page', page, 'image/png', 'file', 'application/octet-stream'],
  ['a picture of gigabytes', png(60_000), 'image/png', 'file', 'application/octet-stream'],
])('%s, sent as a picture, is shown as what it is', async (_, bytes, told, type, mime) => {
  await arrive(ANNA);
  await arrive(BORIS);
  const { blob, fk, fiv } = await encryptBlob(new Blob([bytes]));
  // A new address each time, because opened files are remembered. The size of 5 is false, and must
  // give way to the real one.
  const media = { url: `/uploads/${Math.random()}`.replace('0.', ''), fk, fiv, mime: told, name: 'Отпуск', size: 5, scan: 'clean' };
  const text = await encryptFor(ANNA, BORIS.id, CHAT, { t: 'image', media });
  vi.spyOn(window, 'fetch').mockImplementation(async () => new Response(blob));
  const shown = await decryptView({ id: null, chat_id: CHAT, type: 'enc', text, created_at: 1 }, CHAT);
  vi.restoreAllMocks();
  expect(shown).toMatchObject({ type, media: { mime, name: 'Отпуск', size: bytes.length } });
  expect(shown.media, 'nobody but the service can check files').not.toHaveProperty('scan');
  expect(read((shown.media as { url: string }).url)[1]).toBe(mime);
});

test('whatever the service says, the key that has sealed words says whose they are, and they count once', async () => {
  const peer = { ...BORIS, name: 'Борис' };
  await arrive(BORIS);
  await arrive(ANNA);
  state.chats.set(CHAT, { id: CHAT, type: 'secret', title: '', peer });
  const me = state.me as Me;
  // Ids start at the current time, so they are new even beside what earlier runs have left on the
  // device.
  let last = Date.now();
  const shown = async (text: string, sender: Face | null, more: Partial<Message> = {}, chat = CHAT) =>
    (await decryptView({ id: ++last, chat_id: chat, type: 'enc', text, sender, created_at: 1, ...more } as Message, chat)).text;
  // ECDH gives the same secret in both directions, so exchanging the two keys leaves that secret
  // as it was.
  const swapped = (text: string) => {
    const { s, r, ...rest } = JSON.parse(text);
    return JSON.stringify({ ...rest, s: r, r: s });
  };
  const [mine, his] = [await encryptFor(ANNA, BORIS.id, CHAT, { text: 'Моё' }), await encryptFor(BORIS, ANNA.id, CHAT, { text: 'Его' })];

  const broken = '🔒 Не удалось расшифровать сообщение';
  // Each sender contradicts the key that sealed the words, or is missing. The last one shares only
  // Boris's name.
  for (const [text, sender] of [
    [mine, peer],
    [swapped(mine), peer],
    [mine, null],
    [his, me],
    [swapped(his), me],
    [his, { id: 77, name: 'Борис' }],
  ] as const)
    expect(await shown(text, sender)).toBe(broken);
  expect(await shown(his, peer, {}, CHAT + 1)).toBe(broken);

  const id = ++last;
  // Opening the same message twice under one id is no repeat, as happens whenever it is drawn
  // again.
  expect([await shown(his, peer, { id }), await shown(his, peer, { id })]).toEqual(['Его', 'Его']);
  const again = '🔒 Повтор более раннего сообщения';
  // Base64 can be written in several ways.
  const { iv, ...rest } = JSON.parse(his);
  for (const text of [his, JSON.stringify({ ...rest, iv: ` ${iv}` })]) expect(await shown(text, peer)).toBe(again);
  const reloaded = './believed.ts?reloaded';
  const { believed }: typeof import('./believed') = await import(/* @vite-ignore */ reloaded);
  expect(await believed({ id: ++last, text: his, sender: peer }, CHAT), 'after a reload').toHaveProperty('error');
  expect(await believed({ id, text: his, sender: peer }, CHAT)).toHaveProperty('text', 'Его');
  expect(await shown(mine, me, { id }), 'another message with the same id').toBe('Моё');

  const question = { id, sender_name: 'Анна', quote: 'Отдашь дом?', type: 'enc' as const, text: his };
  const answered = async (re: string | null | undefined, reply_to: object) => {
    // JSON leaves out an undefined `re`, as in messages that never had the field, while null is
    // kept and means that nothing was answered.
    const text = await encryptFor(ANNA, BORIS.id, CHAT, { text: 'Да', re });
    return (await decryptView({ id: ++last, chat_id: CHAT, type: 'enc', text, sender: me, reply_to } as Message, CHAT)).reply_to;
  };
  // The name and the quote given by the service are replaced: the author follows from the sealing
  // key, and the text from the envelope.
  const sound = { id, sender_name: 'Борис', quote: null, text: 'Его' };
  expect(await answered(markOf(his), question)).toMatchObject(sound);
  expect(await answered(undefined, question), 'from an earlier version').toMatchObject(sound);
  expect(await answered(null, question), 'sent as an answer to nothing').toBeNull();
  expect(await answered(markOf(mine), question), 'sent as an answer to another message').toBeNull();
  expect(await answered(markOf(his), { ...question, type: 'text', text: 'Отдашь дом?' })).toBeNull();
});
