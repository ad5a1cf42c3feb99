import { expect, test } from 'vitest';
import type { Message } from '../../www/app/core/types';
import { newcomer, service, useService } from '../testing';
import { SAID, TEXTS } from './known';

useService();

test('what the first start says can be read in both languages and written down; anything else is refused in words', async () => {
  for (const { ru, en } of TEXTS)
    expect([ru, service.db.number`SELECT count(*) FROM messages WHERE text = ${ru} OR text = ${en}`]).toEqual([ru, 1]);
  for (const [file] of SAID) expect(service.db.number`SELECT count(*) FROM uploads WHERE name = ${file}`).toBe(1);

  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  const [{ ru, en }] = TEXTS;
  expect(await anna.post('/api/translate', { text: en, to: 'ru' })).toEqual({ text: ru, from: 'en' });
  expect(await anna.ask('POST', '/api/translate', { text: 'Чего?', to: 'en' })).toMatchObject({
    status: 400,
    body: { error: expect.any(String) },
  });

  const { id } = await anna.chatWith(boris);
  const url = `/uploads/${service.db.values`SELECT id FROM uploads WHERE name = 'hum.webm'`[0]}`;
  const voice = await anna.post<Message>(`/api/chats/${id}/messages`, { type: 'voice', media: { url, duration: 3 } });
  const { text } = await anna.post<{ text: string }>(`/api/messages/${voice.id}/transcribe`);
  expect(text).toBe(SAID.get('hum.webm'));
  expect(await boris.hear('transcript')).toEqual({ chat_id: id, id: voice.id, text });
  expect(await boris.get(`/api/chats/${id}/messages`)).toMatchObject([{ transcript: text }]);
  expect((await anna.ask('POST', `/api/messages/${(await anna.say(id, 'Текст')).id}/transcribe`)).status).toBe(400);
});
