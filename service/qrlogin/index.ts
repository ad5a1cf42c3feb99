import { randomInt } from 'node:crypto';
import type { ServerResponse } from 'node:http';
import { QR_LIVES } from '#common/limits';
import type { QrLoginTicket, QrLoginWait } from '#common/records/qrlogin';
import { deviceOf, openSession } from '../auth/sessions';
import { Attempts } from '../base/attempts';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import { secret } from '../base/secret';
import type { Area, Service } from '../base/service';
import { meOf } from '../people/records';
import type { UserRow } from '../people/tables';

/** Signing in on a computer by reading a QR code with the phone. */

/** A computer that shows a code. After a restart of the service, it asks for a new one. */
interface Waiting {
  code: string;
  secret: string;
  device: string;
  ip: string;
  created_at: number;
  until: number;
  /** The user whose phone has read the code. */
  by?: UserRow;
  /** The user has decided. */
  done?: boolean;
  /** The next answer for the computer, until it has arrived. */
  news?: QrLoginWait;
  wake: () => void;
}

const HOLD = 25_000;
/** Open codes for each IP address. A new one replaces the oldest. */
const MOST = 100;
/** Without characters that look alike. */
const SIGNS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';

const newCode = (): string => Array.from({ length: 10 }, () => SIGNS[randomInt(SIGNS.length)]).join('');

function start(service: Service): void {
  const { db, routes } = service;
  const codes = new Map<string, Waiting>();
  const attempts: Attempts = new Attempts();

  const find = (given: unknown): Waiting | undefined => {
    const code = check.text(given, 'Код', 20);
    const found = codes.get(code);
    if (found && found.until > Date.now()) return found;
    codes.delete(code);
    return undefined;
  };

  const report = (waiting: Waiting, news: QrLoginWait) => {
    waiting.news = news;
    waiting.wake();
  };

  /** Waits for news. If the connection breaks, the same news is sent again. */
  const listen = async (waiting: Waiting, response: ServerResponse): Promise<QrLoginWait> => {
    if (!waiting.news)
      await new Promise<void>((done) => {
        const timer = setTimeout(done, Math.min(HOLD, waiting.until - Date.now()));
        waiting.wake = () => {
          clearTimeout(timer);
          done();
        };
        response.once('close', waiting.wake);
      });
    const { news } = waiting;
    if (!news) return { status: find(waiting.code) ? 'waiting' : 'expired' };
    response.once('finish', () => {
      if (waiting.news === news) waiting.news = undefined;
      if (news.status === 'ok' || news.status === 'expired') codes.delete(waiting.code);
    });
    return news;
  };

  routes.open('POST /api/auth/qr/new', ({ body, ip, site }): QrLoginTicket => {
    const code = newCode();
    const now = Date.now();
    const device = deviceOf(body.device);
    codes.set(code, { code, secret: secret(), device, ip, created_at: now, until: now + QR_LIVES, wake: () => {} });
    const near = [...codes.values()].filter((waiting) => waiting.ip === ip);
    for (const old of near.slice(0, -MOST)) codes.delete(old.code);
    for (const old of codes.values()) if (old.until <= now) codes.delete(old.code);
    const { secret: proof } = codes.get(code) as Waiting;
    return { code, secret: proof, url: `${site}/qr/${code}`, ttl: QR_LIVES };
  });

  routes.openAsync('GET /api/auth/qr/wait', async ({ query, response }): Promise<QrLoginWait> => {
    const waiting = find(query.get('code'));
    return waiting?.secret === query.get('secret') && waiting ? listen(waiting, response) : { status: 'expired' };
  });

  /** For phones whose camera app opens the address: the client continues from there. */
  routes.open('GET /qr/:code', ({ code, response }) => {
    response.writeHead(302, { Location: `/web/#qr=${encodeURIComponent(code)}` }).end();
  });

  const GONE = 'Код устарел. Обновите его на экране компьютера';

  routes.on('POST /api/qr-login/scan', ({ me, body }) => {
    const key = `qr ${me.id}`;
    attempts.check(key);
    const waiting = find(body.code);
    if (!waiting || waiting.done || (waiting.by && waiting.by.id !== me.id)) attempts.fail(key, GONE);
    attempts.forget(key);
    waiting.by = me;
    waiting.until = Date.now() + QR_LIVES;
    report(waiting, { status: 'scanned', by: { name: me.name } });
    const { device, ip, created_at } = waiting;
    return { device, ip, created_at };
  });

  /** Ends a code after the user's decision, which can be made once. */
  const decide = (me: UserRow, code: unknown): Waiting => {
    const waiting = find(code);
    if (waiting?.by?.id !== me.id || waiting.done) refuse(404, GONE);
    waiting.done = true;
    return waiting;
  };

  routes.on('POST /api/qr-login/confirm', ({ me, body }) => {
    const waiting = decide(me, body.code);
    const { device } = waiting;
    const token = openSession(db, me.id, device);
    const user = meOf(service, me);
    db.afterwards(() => report(waiting, { status: 'ok', token, user }));
    return { device };
  });

  routes.on('POST /api/qr-login/cancel', ({ me, body }) => report(decide(me, body.code), { status: 'expired' }));
}

export default { needs: ['auth'], start } satisfies Area;
