/*
 * Tests translating and transcribing through the service's own requests, first without any server
 * set and then with a local one. The local server notes each request and replies with what
 * `answer` holds at that moment, so a step sets `answer` before it asks. Its address goes into
 * `process.env`, which outlives a test and therefore has to be cleaned up.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import type { Message } from '#common/types';
import { newcomer, service, useService } from '../testing';
import { SAID, TEXTS } from './known';

useService();

test('what the first start says can be read in both languages and written down; anything else is refused in words', async () => {
  // Each pair must match exactly one message, in either language. The text stands on both sides so
  // that a failure shows which pair it was.
  for (const { ru, en } of TEXTS)
    expect([ru, service.db.number`SELECT count(*) FROM messages WHERE text = ${ru} OR text = ${en}`]).toEqual([ru, 1]);
  for (const [file] of SAID) expect(service.db.number`SELECT count(*) FROM uploads WHERE name = ${file}`).toBe(1);

  // Boris listens from the start, or he could miss the event that the transcript sends.
  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  const [{ ru, en }] = TEXTS;
  expect(await anna.post('/api/translate', { text: en, to: 'ru' })).toEqual({ text: ru, from: 'en' });
  expect(await anna.ask('POST', '/api/translate', { text: 'Чего?', to: 'en' })).toMatchObject({
    status: 400,
    body: { error: expect.any(String) },
  });
  expect(await anna.get('/api/me')).toMatchObject({ translates: false, transcribes: false });

  const { id } = await anna.chatWith(boris);
  // The address holds the random id of the upload, so the recording is looked up by the name that
  // `SAID` uses.
  const url = `/uploads/${service.db.values`SELECT id FROM uploads WHERE name = 'hum.webm'`[0]}`;
  const voice = await anna.post<Message>(`/api/chats/${id}/messages`, { type: 'voice', media: { url, duration: 3 } });
  const { text } = await anna.post<{ text: string }>(`/api/messages/${voice.id}/transcribe`);
  expect(text).toBe(SAID.get('hum.webm'));
  expect(await boris.hear('transcript')).toEqual({ chat_id: id, id: voice.id, text });
  expect(await boris.get(`/api/chats/${id}/messages`)).toMatchObject([{ transcript: text }]);
  // A text message has nothing to write down.
  expect((await anna.ask('POST', `/api/messages/${(await anna.say(id, 'Текст')).id}/transcribe`)).status).toBe(400);
});

test('named servers translate and write down what is said; of their answers only texts count, and faults are told in words', async () => {
  const asked: { path?: string; body: string }[] = [];
  let answer: object = {};
  const standIn = createServer(async (request, response) => {
    const parts: Buffer[] = [];
    for await (const part of request) parts.push(part);
    asked.push({ path: request.url, body: Buffer.concat(parts).toString() });
    response.end(JSON.stringify(answer));
  }).listen(0, '127.0.0.1');
  onTestFinished(() => {
    standIn.close();
    // Assigning `undefined` would store the word "undefined", which counts as a set address.
    for (const name of ['TRANSLATE_URL', 'TRANSCRIBE_URL']) delete process.env[name];
  });
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await once(standIn, 'listening');
  // The slash at the end also checks that paths are joined without a double one.
  const url = `http://127.0.0.1:${(standIn.address() as AddressInfo).port}/`;
  Object.assign(process.env, { TRANSLATE_URL: url, TRANSCRIBE_URL: url });

  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  expect(await anna.get('/api/me')).toMatchObject({ translates: true, transcribes: true });
  const translate = () => anna.ask('POST', '/api/translate', { text: 'Где ключ?', to: 'en' });
  answer = { translatedText: 'Where is the key?', detectedLanguage: { language: 'ru', confidence: 90 } };
  expect((await translate()).body).toEqual({ text: 'Where is the key?', from: 'ru' });
  expect([asked[0].path, JSON.parse(asked[0].body)]).toEqual([
    '/translate',
    { q: 'Где ключ?', source: 'auto', target: 'en', format: 'text' },
  ]);
  // An object in place of the text counts as no text, hence 502.
  answer = { translatedText: { html: '<b>' } };
  expect(await translate()).toMatchObject({ status: 502, body: { error: 'Перевести не получилось. Попробуйте позже' } });

  const { id } = await anna.chatWith(boris);
  const headers = { Authorization: `Bearer ${anna.token}` };
  const file = await (await fetch(`${service.url}/api/upload?name=voice.ogg`, { method: 'PUT', headers, body: 'sound' })).json();
  const voice = await anna.post<Message>(`/api/chats/${id}/messages`, { type: 'voice', media: { url: file.url, duration: 3 } });
  const transcribe = () => boris.ask('POST', `/api/messages/${voice.id}/transcribe`);
  // Blank text gives 422. It isn't kept as a result: the next request asks the server again.
  answer = { text: ' ' };
  expect(await transcribe()).toMatchObject({ status: 422 });
  answer = { text: ' Ключ под ковриком ' };
  // Two requests at once and a third one later must reach the server only once in all.
  const before = asked.length;
  expect((await Promise.all([transcribe(), transcribe()])).map(({ body }) => body)).toEqual(Array(2).fill({ text: 'Ключ под ковриком' }));
  expect((await transcribe()).body).toEqual({ text: 'Ключ под ковриком' });
  expect([asked.length - before, asked.at(-1)]).toEqual([
    1,
    { path: '/v1/audio/transcriptions', body: expect.stringMatching(/voice\.ogg.*sound/s) },
  ]);
});
