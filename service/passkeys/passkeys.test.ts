/*
 * Plays a whole passkey life against the running service, with a device made in software. The
 * device builds the same bytes as a real authenticator, CBOR included, and signs them with a P-256
 * key, so the service's parsing and signature checks run for real. The single test goes in order:
 * each step depends on the keys, questions and counter that earlier ones left behind.
 */
import { createHash, generateKeyPairSync, randomBytes, sign } from 'node:crypto';
import { expect, test } from 'vitest';
import type { PasskeyInfo, PasskeyOptions } from '#common/records/passkeys';
import type { SignInResult } from '#common/types';
import { ask, mailed, newcomer, PASSWORD, type Person, printed, useService } from '../testing';

useService();

const sha = (data: string | Buffer) => createHash('sha256').update(data).digest();
const hex = (text: string) => Buffer.from(text.replaceAll(' ', ''), 'hex');

/** A device with one key, which signs everything. */
function device() {
  const { privateKey, publicKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const { x, y } = publicKey.export({ format: 'jwk' });
  const id = randomBytes(16);
  let count = 0;
  // The fixed part has 37 bytes: 32 of the site's hash, one of flags and four of the counter. Each
  // call counts one up unless a counter is given, which leaves the count as it was.
  const proof = (site: string, flags: number, counter = ++count) => {
    const fixed = Buffer.alloc(5);
    fixed.writeUInt8(flags);
    fixed.writeUInt32BE(counter, 1);
    return Buffer.concat([sha(site), fixed]);
  };
  const client = (type: string, { publicKey: asked }: PasskeyOptions, site: string) =>
    Buffer.from(JSON.stringify({ type, challenge: asked.challenge, origin: `http://${site}:80` }));
  // 58 20 announces a byte string of 0x20 = 32 bytes, the size of a P-256 coordinate.
  const coordinate = (value = '') => Buffer.concat([hex('58 20'), Buffer.from(value, 'base64url')]);

  return {
    create(options: PasskeyOptions, site = '127.0.0.1') {
      // A map of five pairs. 03 26 is algorithm -7, as 0x26 is kind 1 with info 6 and -1 - 6 = -7.
      // In the same way 21 and 22 are the keys -2 and -3, for x and y.
      const key = Buffer.concat([hex('a5 01 02 03 26 20 01 21'), coordinate(x), hex('22'), coordinate(y)]);
      // 0x41 sets the bits for presence and for an attached key. After 16 zero bytes come the
      // length of the id, 00 10 = 16, and the id itself, where readNewKey looks for them.
      const data = Buffer.concat([proof(site, 0x41), Buffer.alloc(16), hex('00 10'), id, key]);
      // The data has 148 bytes, too many for the first byte to hold but few enough for the
      // one-byte length that 0x58 announces.
      const size = Buffer.from([0x58, data.length]);
      const attestation = [hex('a3 63'), 'fmt', hex('64'), 'none', hex('67'), 'attStmt', hex('a0 68'), 'authData', size, data];
      const response = {
        clientDataJSON: client('webauthn.create', options, site).toString('base64url'),
        attestationObject: Buffer.concat(attestation.map((part) => Buffer.from(part as string))).toString('base64url'),
      };
      return { challenge_id: options.challenge_id, credential: { id: id.toString('base64url'), response } };
    },
    get(options: PasskeyOptions, { site = '127.0.0.1', flags = 1, counter = undefined as number | undefined, forged = false } = {}) {
      const [data, authenticator] = [client('webauthn.get', options, site), proof(site, flags, counter)];
      // A forged answer has a genuine signature of this key, but over the hash of other client
      // data.
      const signature = sign('sha256', Buffer.concat([authenticator, sha(forged ? 'other' : data)]), privateKey);
      const response = { clientDataJSON: data, authenticatorData: authenticator, signature };
      const texts = Object.entries(response).map(([name, bytes]) => [name, bytes.toString('base64url')]);
      return { challenge_id: options.challenge_id, credential: { id: id.toString('base64url'), response: Object.fromEntries(texts) } };
    },
  };
}

const options = async (who: Person) => who.post<PasskeyOptions>('/api/passkeys/options', { password: PASSWORD });
const question = async () => (await ask<PasskeyOptions>('POST', '/api/auth/passkey/options')).body;
const login = (body: object) => ask<SignInResult>('POST', '/api/auth/passkey/login', { ...body, device: 'Ноутбук' });

test('a key signs its owner in, and nothing else does', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const laptop = device();
  expect((await anna.ask('POST', '/api/passkeys/options', { password: 'Не тот 1' })).status, 'a phone that lies open').toBe(403);
  const asked = await options(anna);
  expect((await boris.ask('POST', '/api/passkeys', laptop.create(asked))).status, 'asked of somebody else').toBe(400);
  // The attempt before used its question up although it failed, so each try asks for a new one.
  expect((await anna.ask('POST', '/api/passkeys', laptop.create(await options(anna), 'evil.example'))).status).toBe(400);
  const answer = laptop.create(await options(anna));
  const { list } = await anna.post<{ list: PasskeyInfo[] }>('/api/passkeys', answer);
  expect(list).toHaveLength(1);
  expect((await anna.ask('POST', '/api/passkeys', answer)).status, 'a question is answered once').toBe(400);
  expect((await boris.ask('DELETE', `/api/passkeys/${list[0].id}`)).status).toBe(404);

  const right = laptop.get(await question());
  expect((await login(right)).body).toMatchObject({ token: expect.any(String), user: { id: anna.me.id } });
  expect((await login(right)).status, 'what was overheard opens nothing').toBe(400);
  // The three answers to create and the first sign-in have brought the stored counter to 4, so a
  // counter of 1 is behind. A 500 is ruled out too: wrong answers must be refused, not crash.
  for (const [what, wrong] of Object.entries({
    'another site': { site: 'evil.example' },
    'nobody there': { flags: 0 },
    'a copy that has counted less': { counter: 1 },
    'other words': { forged: true },
  }))
    expect([what, (await login(laptop.get(await question(), wrong))).status]).toEqual([what, expect.not.toBeOneOf([200, 500])]);
  // The question is open, but the old answer has signed another challenge.
  expect((await login({ ...right, challenge_id: (await question()).challenge_id })).status).toBeGreaterThan(399);

  await boris.post('/api/passkeys/delete', { ids: [list[0].id] });
  expect((await anna.get<{ list: PasskeyInfo[] }>('/api/passkeys')).list, 'only one’s own go').toHaveLength(1);
  // A reset password also removes passkeys: somebody who knew the old one may have added them.
  const { body: asks } = await ask<{ ticket: string }>('POST', '/api/auth/reset', { login: anna.me.username });
  const reset = { ticket: asks.ticket, code: mailed(anna.me.email!), password: 'Осенний ветер 8' };
  expect((await ask('POST', '/api/auth/reset/confirm', reset)).status).toBe(200);
  // The question is valid here, so the 403 comes from the key, which is no longer found.
  expect((await login(laptop.get(await question()))).status).toBe(403);
  expect(printed.at(-1)).toMatch(/Ключи доступа удалены(?:.|\n)*, создан \d/);
});
