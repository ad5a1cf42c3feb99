/*
 * Gives the staff requests to save the mail server, send a trial letter and find out which ports
 * work. Settings live in a single row with a sealed password, but reading them goes through
 * `mailboxOf`, where a server from the environment wins over that row. The diagnosis first tries
 * the ports without touching the database, and a second function then stores a better port if
 * there is one.
 */
import { LENGTHS } from '#common/limits';
import type { MailProbe } from '#common/records/admin';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import { Sealing } from '../base/sealing';
import type { Area, Service } from '../base/service';
import { logForStaff } from '../duty/log';
import { isMailUp, MAIL, mailboxOf } from './letter';
import { addressOf, type MailFault, sendMail, tryMailbox } from './smtp';

/** The usual ports of mail servers, the most common first. */
const PORTS = [587, 465, 2525, 25];

/**
 * Line breaks become a space, because a value with one could begin a header of its own in a
 * letter: "A\r\nBcc: b" turns into "A Bcc: b".
 */
const line = (value: unknown, what: string): string => check.text(value, what, 200).replace(/[\r\n]+/g, ' ');

function start(service: Service): void {
  const { db, routes } = service;
  // Reports a wrong setting at the start, before somebody waits for a code.
  db.afterwards(() => void isMailUp(service));
  const mailbox = () => mailboxOf(service) ?? refuse(400, 'Сначала укажите сервер SMTP и сохраните');

  routes.on('POST /api/admin/mail', ({ me, body }) => {
    const port = check.id(body.port, 'Порт');
    if (port < 1 || port > 65_535) refuse(400, 'Порт: от 1 до 65535');
    const from_name = line(body.from, 'Отправитель');
    const user = line(body.user, 'Логин');
    const host = line(body.host, 'Сервер SMTP');
    // An empty host skips this check, so the server can be removed without naming a sender. As in
    // `mailboxOf`, the login stands in for an empty sender.
    if (host && !MAIL.test(addressOf(from_name || user))) refuse(400, 'Отправитель: нужен адрес почты');
    const known = db.get('mail', 1);
    // The stored password is never sent to another server.
    const kept = known?.host === host && known.port === port ? known.pass : undefined;
    // Host and port both have to match for the old password to be kept. With a login and no new
    // password, a changed server is refused here rather than saved without its password.
    if (user && !body.pass && known?.pass && !kept) refuse(400, 'Сервер изменился: введите пароль от ящика ещё раз');
    const pass = body.pass ? new Sealing(service).seal(Buffer.from(check.text(body.pass, 'Пароль', 200))) : kept;
    // The old error belonged to the old settings, so it is cleared with them.
    db.put('mail', { id: 1, host, port, user, from_name, pass, last_error: '' });
    logForStaff(db, 'settings', { by: me, details: ['Почта для кодов'] });
  });

  routes.async('POST /api/admin/mail/test', async ({ body }) => {
    const to = check.text(body.to, 'Почта', LENGTHS.email);
    if (!MAIL.test(to)) refuse(400, 'Проверьте адрес почты');
    // The reason is passed on to the staff, who need it to correct the settings.
    const failed = (error: Error) => refuse(502, `Письмо не отправлено: ${error.message}`);
    await sendMail(mailbox(), to, 'Vantiro: проверка почты', 'Если вы читаете это письмо, почта настроена.').catch(failed);
  });

  routes.async(
    'POST /api/admin/mail/diagnose',
    async () => {
      const box = mailbox();
      // A failure becomes a result, not an exception. Otherwise one closed port would make
      // `Promise.all` reject and lose the results of the others.
      const probe = async (port: number): Promise<MailProbe> => {
        // Port 465 encrypts from the first byte; on the others the connection starts plain and is
        // upgraded.
        const secure = port === 465 ? 'tls' : 'starttls';
        try {
          await tryMailbox({ ...box, port });
          return { port, secure, ok: true };
        } catch (error) {
          const { message, stage } = error as MailFault;
          return { port, secure, ok: false, error: message, stage };
        }
      };
      // The current port comes first.
      return { host: box.host, results: await Promise.all([...new Set([box.port, ...PORTS])].map(probe)) };
    },
    (_, { host, results }) => {
      // If only another port works, it becomes the current one.
      const row = db.get('mail', 1);
      // Results keep the order in which the ports were listed, not that in which they answered. If
      // 465 and 2525 both work, 465 is taken.
      const working = results.find(({ ok }) => ok)?.port;
      // The host is compared because the tried server may come from the environment, or the row
      // may have changed during the tries. A current port that works is left alone.
      if (row?.host === host && working && !results.some(({ ok, port }) => ok && port === row.port))
        db.change('mail', row, { port: working });
      return { results };
    },
  );
}

export default {
  sealed: {
    table: 'mail',
    column: 'pass',
    // What was sealed with the former key can't be opened with a new one, so the password is
    // dropped and the panel says why.
    renew: (db) => db.run`UPDATE mail SET pass = NULL, last_error = 'У сервиса новый ключ: введите пароль от ящика ещё раз'`,
  },
  steps: [
    `CREATE TABLE mail (
       id INTEGER PRIMARY KEY,
       host TEXT NOT NULL,
       port INTEGER NOT NULL,
       user TEXT NOT NULL,
       from_name TEXT NOT NULL,
       pass TEXT,
       last_error TEXT
     )`,
  ],
  start,
} satisfies Area;
