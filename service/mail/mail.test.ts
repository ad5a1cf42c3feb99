/*
 * Runs the mail code against small TCP servers on this machine instead of a real mail server. One
 * takes letters and stores them for the tests to read, another goes silent in the middle of the
 * handshake, and port 1 stands for a server that is down. The tests share one service and run in
 * order, so the settings of the first are still there until the third deletes them. Several checks
 * poll, because letters and connection tests run on after the request or start that caused them.
 */
import { createServer, type Server } from 'node:net';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import type { EarningSettings, MailProbe } from '#common/records/admin';
import { roleFields } from '../duty/roles';
import { ask, newcomer, PASSWORD, type Person, printed, restart, service, useService } from '../testing';
import { tryMailbox } from './smtp';

useService();

/** A mail server that accepts everything, but has no encryption. */
let server: Server;
/**
 * Known once the server listens, so it has to be read inside the tests and not while the file
 * loads.
 */
let port = 0;
/**
 * Each DATA command adds one entry, in the order of arrival.
 */
const letters: string[] = [];
beforeAll(async () => {
  server = createServer((socket) => {
    // Bytes may arrive in pieces that don't match the lines. They are gathered here, and a line is
    // handled once its line break has come.
    let text = '';
    let writing = false;
    const reply = (line: string) => socket.write(`${line}\r\n`);
    reply('220 hello');
    socket.on('error', () => {});
    socket.on('data', (bytes) => {
      text += bytes;
      for (let end = text.indexOf('\r\n'); end >= 0; end = text.indexOf('\r\n')) {
        const line = text.slice(0, end);
        text = text.slice(end + 2);
        if (writing) {
          // The closing dot is stored as well, so a finished letter ends with ".\n", which
          // `textOf` cuts off.
          letters[letters.length - 1] += `${line}\n`;
          if (line === '.') {
            writing = false;
            reply('250 taken');
          }
        } else if (line === 'DATA') {
          letters.push('');
          writing = true;
          reply('354 go on');
        } else if (line.startsWith('EHLO')) reply('250-here\r\n250 SIZE 1000');
        else reply('250 ok');
      }
    });
  });
  // Port 0 lets the system choose a free one.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  port = (server.address() as { port: number }).port;
});
afterAll(() => void server.close());

/**
 * The first empty line separates the headers from the body, which is in base64.
 */
const textOf = (letter: string): string => Buffer.from(letter.split('\n\n')[1].replace(/\n\.\n$/, ''), 'base64').toString();

test('once there is a mail server, codes go there and no longer to the console', async () => {
  const ilya: Person = await newcomer();
  service.db.change('users', service.db.get('users', ilya.me.id)!, roleFields('admin'));
  // The line break in the sender tries to smuggle in a header of its own. It must arrive as part
  // of one line, which the check for `Bcc:` below confirms.
  const box = { host: '127.0.0.1', port, user: '', from: 'Vantiro\r\nBcc: all@example.org <help@example.org>' };
  // "Vantiro" alone contains no address, so the settings are refused and nothing is saved.
  expect((await ilya.ask('POST', '/api/admin/mail', { ...box, from: 'Vantiro' })).status).toBe(400);
  await ilya.post('/api/admin/mail', { ...box, pass: 'secret' });
  const { mail } = await ilya.get<EarningSettings>('/api/admin/settings');
  expect(mail).toMatchObject({ enabled: true, has_pass: true, host: '127.0.0.1' });
  // The password must appear neither in the answer for the panel nor in plain form in the stored
  // row.
  expect(JSON.stringify([mail, service.db.get('mail', 1)])).not.toContain('secret');

  await ilya.post('/api/admin/mail/test', { to: 'ilya@example.org' });
  expect(letters[0]).toContain('To: <ilya@example.org>');
  expect(letters[0]).not.toMatch(/^Bcc:/m);

  const before = printed.length;
  const account = {
    name: 'Аня',
    username: 'by_mail',
    email: 'anna@example.org',
    password: 'Тихая река 5',
    gender: 'f',
    birth_date: '1999-01-01',
  };
  expect((await ask('POST', '/api/auth/register', account)).status).toBe(200);
  // The registration answers without waiting for its letter. The first of the two letters is the
  // trial one from above.
  await expect.poll(() => letters.length).toBe(2);
  expect(textOf(letters[1])).toMatch(/^Ваш код: \d{6}/);
  expect(printed.slice(before).join()).not.toContain('anna@example.org');

  // The password must not be sent without encryption.
  await ilya.post('/api/admin/mail', { ...box, user: 'help@example.org' });
  // Host and port are unchanged, so the password saved earlier still applies although the last
  // request didn't contain one.
  const refused = await ilya.ask('POST', '/api/admin/mail/test', { to: 'ilya@example.org' });
  expect([refused.status, refused.body.error]).toEqual([502, expect.stringContaining('не шифрует')]);
  const { results } = await ilya.post<{ results: MailProbe[] }>('/api/admin/mail/diagnose');
  // The port in use is tried first and fails for lack of encryption. The four usual ones follow in
  // their fixed order and fail to connect, so this expects nothing to listen on them here.
  expect(results.map(({ port: one, ok, stage }) => [one, ok, stage])).toEqual([
    [port, false, 'encryption'],
    ...[587, 465, 2525, 25].map((one) => [one, false, 'connect']),
  ]);
  expect(results[1].error).toMatch(/^Сервер не принимает соединения на этом порту \(.*ECONNREFUSED/);

  // The password isn't sent to a new server. While the mail is down, nothing begins that needs a code.
  const dead = { ...box, user: 'help@example.org', port: 1 };
  // Once with another port, once with another host name. "localhost" leads to the same machine,
  // but the names are compared as text, so it counts as a new server.
  for (const change of [{ port: 1 }, { host: 'localhost', port }])
    expect((await ilya.ask('POST', '/api/admin/mail', { ...dead, ...change })).status).toBe(400);
  // With the password typed again, the dead server may be saved. The different settings also make
  // the earlier test result useless, so the next request tests anew.
  await ilya.post('/api/admin/mail', { ...dead, pass: 'secret' });
  // Registration, password reset and change of address all depend on a mailed code, and each has
  // to stop before it begins.
  const waiting = [
    await ask('POST', '/api/auth/register', { ...account, username: 'no_mail', email: 'nobody@example.org' }),
    await ask('POST', '/api/auth/reset', { login: ilya.me.username }),
    await ilya.ask('POST', '/api/me/email', { email: 'ilya2@example.org', password: PASSWORD }),
  ];
  for (const answer of waiting) expect(answer).toMatchObject({ status: 503, body: { mail_down: true } });
  // The failed test has also left its reason for the staff.
  expect((await ilya.get<EarningSettings>('/api/admin/settings')).mail?.last_error).not.toBe('');
});

test('a mail server that falls silent before the encryption is given up', async () => {
  const silent = createServer((socket) => {
    // The first answer offers the encryption, the second agrees to start it. After that the list
    // is empty, and the client's handshake gets no reply.
    const answers = ['250-here\r\n250 STARTTLS', '220 go on'];
    socket.write('220 hello\r\n');
    socket.on('error', () => {});
    socket.on('data', () => {
      const next = answers.shift();
      if (next) socket.write(`${next}\r\n`);
    });
  });
  await new Promise<void>((done) => silent.listen(0, '127.0.0.1', done));
  onTestFinished(() => void silent.close());
  const box = { host: '127.0.0.1', port: (silent.address() as { port: number }).port, user: '', pass: '', from: 'help@example.org' };
  // The limit of 1000 ms must also hold after the switch to encryption; otherwise this promise
  // would hang until the test runner gives up.
  await expect(tryMailbox(box, 1000)).rejects.toMatchObject({ stage: 'encryption', message: 'Сервер не отвечает' });
});

test('a dead mail server that whoever runs the service has named shows in the panel before anybody waits for a code', async () => {
  // Removes the row with the dead server and its error, so what shows up below comes from the
  // environment.
  service.db.delete('mail', 1);
  const ilya = await newcomer();
  service.db.change('users', service.db.get('users', ilya.me.id)!, roleFields('admin'));
  const told = async () => (await ilya.get<EarningSettings>('/api/admin/settings')).mail;
  onTestFinished(() => void vi.unstubAllEnvs());
  // The variables are set before the restart because the connection is tested at the start.
  vi.stubEnv('SMTP_HOST', '127.0.0.1');
  vi.stubEnv('SMTP_FROM', 'help@example.org');
  vi.stubEnv('SMTP_PORT', '1');
  await restart();
  // No request for a code is made here: the error comes from the test at the start alone, which
  // may end after the restart has returned.
  await expect.poll(told).toMatchObject({ enabled: true, from_env: true, last_error: expect.stringContaining('не принимает соединения') });
  vi.stubEnv('SMTP_PORT', String(port));
  await restart();
  // A successful test at the next start clears the stored error.
  await expect.poll(told).toMatchObject({ last_error: '' });
});
