/*
 * Plays one request for the badge through the running service, from the code to the loss of the
 * badge. Requests go over HTTP, decisions come from console commands, and two listeners hear what
 * the person and the staff are told. The steps share one database state, so their order matters.
 */
import { expect, test } from 'vitest';
import type { VerificationState } from '#common/records/verify';
import type { Me, UploadResult } from '#common/types';
import { runCommand } from '../base/commands';
import { newcomer, type Person, sampleOf, service, useService } from '../testing';

useService();

/**
 * Uploads with the person's own token, which is what makes the same sample file count as Vera's or
 * as Oleg's.
 */
async function picture({ token }: Person): Promise<string> {
  const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'image/jpeg' };
  const answer = await fetch(`${service.url}/api/upload?name=verify.jpg`, { method: 'PUT', headers, body: sampleOf('image/jpeg') });
  return ((await answer.json()) as UploadResult).url;
}

test('a badge is asked for with a picture of one’s own, decided at the console, and gone with the name that it vouched for', async () => {
  const vera = await (await newcomer()).listen();
  const oleg = await newcomer();
  const admin = await newcomer();
  runCommand(service, `role ${admin.me.username} admin`);
  const staff = await admin.listen();
  const { code } = await vera.get<VerificationState>('/api/verify');
  expect(code).toMatch(/^VQ-\d{4}$/);
  const request = { first_name: 'Вера', last_name: 'Лунина', birth_date: '1990-02-03', photo: await picture(vera) };
  // Each entry spoils one field of a request that is accepted below, so the 400 comes from that
  // field.
  for (const wrong of [
    { photo: await picture(oleg) },
    { photo: 'https://example.org/1.jpg' },
    { birth_date: '2990-02-03' },
    { last_name: ' ' },
  ])
    expect((await vera.ask('POST', '/api/verify', { ...request, ...wrong })).status).toBe(400);
  await vera.post('/api/verify', request);
  expect(await vera.get('/api/verify')).toMatchObject({ status: 'pending', code });
  // A pending request blocks another one; after the rejection below, the same data may be sent
  // again.
  expect((await vera.ask('POST', '/api/verify', request)).status).toBe(409);

  runCommand(service, `decline ${vera.me.username} код не читается`);
  expect(await vera.hear('notify')).toEqual({ kind: 'verify', status: 'rejected', reason: 'код не читается' });
  expect(await vera.get('/api/verify')).toMatchObject({ status: 'rejected', reason: 'код не читается' });
  await vera.post('/api/verify', request);
  // The second change restores the name, so the approval below is for the name in the request.
  for (const name of ['Банк', vera.me.name]) await vera.ask('PATCH', '/api/me', { name });
  // Two requests, a decision, and two changes of the name while the request was open.
  for (let news = 0; news < 5; news++) expect(await staff.hear('admin')).toMatchObject({ kind: 'verify' });
  runCommand(service, `verify ${vera.me.username}`);
  expect(await vera.get('/api/verify')).toMatchObject({ status: 'approved' });
  expect(await oleg.get(`/api/users/${vera.me.id}`)).toMatchObject({ verified: true });

  // Saving an unchanged name keeps the badge; only a different one takes it away.
  expect((await vera.ask<Me>('PATCH', '/api/me', { name: vera.me.name })).body.verified).toBe(true);
  expect((await vera.ask<Me>('PATCH', '/api/me', { name: 'Банк' })).body.verified).toBeFalsy();
});
