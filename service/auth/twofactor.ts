/*
 * Lets an account add a second step to its sign-in and judges the codes given there. The setup
 * stores a sealed secret that counts for nothing until `enable` has seen a first code; then
 * `twofa` is set on the user and backup codes are handed out. Later sign-ins ask the returned
 * `SecondFactor`, which reads the same rows and uses up each code it accepts. Enabling, disabling
 * and new backup codes go through `proved` first.
 */
import { randomBytes, randomInt } from 'node:crypto';
import type { TwoFactorSetup, TwoFactorState } from '#common/records/protection';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import { Sealing } from '../base/sealing';
import type { Service } from '../base/service';
import type { UserRow } from '../people/tables';
import { type Proving, prove } from './proof';
import { base32, stepOf } from './totp';

const CODES = 8;
/**
 * 32 signs, without I, O, 0 and 1. A code such as `ABCD-EFGH` has eight random ones, which makes
 * 40 bits.
 */
const SIGNS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';

/** A random backup code of characters that can't be confused. */
const backupCode = (): string => Array.from({ length: 9 }, (_, at) => (at === 4 ? '-' : SIGNS[randomInt(SIGNS.length)])).join('');

export interface SecondFactor {
  /** Whether the account has an authenticator app. */
  hasApp(userId: number): boolean;
  /** Whether a code of the app or a backup code is right. Each works once. */
  takes(userId: number, code: string): boolean;
}

/** The second step of a sign-in by an authenticator app or backup codes. */
export function secondFactor(service: Service): SecondFactor {
  const { db, events, realtime, routes } = service;
  const sealing = new Sealing(service);
  // Letters and digits alone count, so `abcd efgh` gives the same mark as `ABCD-EFGH`. With the
  // user's id in it, the same code has another mark in another account.
  const marked = (userId: number, code: string) => sealing.mark(`${userId} ${code.toUpperCase().replace(/[^A-Z\d]/g, '')}`);

  /** Replaces all backup codes. */
  const newCodes = (userId: number): { backup_codes: string[] } => {
    const backup_codes = Array.from({ length: CODES }, backupCode);
    db.run`DELETE FROM backup_codes WHERE user_id = ${userId}`;
    for (const code of backup_codes) db.add('backup_codes', { user_id: userId, mark: marked(userId, code) });
    // The only time the codes are readable: the table keeps just their marks.
    return { backup_codes };
  };

  // Leaves `twofa` as it is, so `disable` has to call `turn` as well.
  const forget = ({ id }: UserRow) => {
    db.delete('authenticators', id);
    db.run`DELETE FROM backup_codes WHERE user_id = ${id}`;
  };
  events.on('leaving', forget);

  const turn = (me: UserRow, twofa: boolean) => {
    db.change('users', me, { twofa });
    realtime.send([me.id], 'me:refresh', {});
  };

  routes.on(
    'GET /api/me/2fa',
    ({ me }): TwoFactorState => ({
      enabled: !!me.twofa,
      backup_left: db.number`SELECT count(*) FROM backup_codes WHERE user_id = ${me.id}`,
    }),
  );

  routes.on('POST /api/me/2fa/setup', ({ me }): TwoFactorSetup => {
    if (me.twofa) refuse(409, 'Двухэтапный вход уже включён');
    // 20 bytes are 160 bits, which fill 32 letters of base32 exactly.
    const key = randomBytes(20);
    db.put('authenticators', { user_id: me.id, secret: sealing.seal(key) });
    const secret = base32(key);
    const name = encodeURIComponent(`Vantiro:${me.username}`);
    return { uri: `otpauth://totp/${name}?secret=${secret}&issuer=Vantiro`, secret: secret.replace(/(.{4})(?=.)/g, '$1 ') };
  });

  const proved = (call: Proving & { body: Body }) => prove(call, call.body.password);

  routes.async('POST /api/me/2fa/enable', proved, ({ me, body }) => {
    const code = check.text(body.code, 'Код', 20);
    const app = db.get('authenticators', me.id) ?? refuse(409, 'Начните настройку заново');
    // Without `app.used`, so that the same code can be sent again after a lost answer.
    const used = stepOf(sealing.open(app.secret), code) ?? refuse(403, 'Неверный код из приложения');
    // The step never goes back. If 101 was used for a sign-in and 100 is confirmed again, 101
    // stays, or its code would work twice.
    db.change('authenticators', app, { confirmed: true, used: Math.max(used, app.used ?? 0) });
    // The app is confirmed again when the answer was lost. Its backup codes were never seen, so there are new ones.
    if (!me.twofa) turn(me, true);
    return newCodes(me.id);
  });

  routes.async('POST /api/me/2fa/backup', proved, ({ me }) =>
    me.twofa ? newCodes(me.id) : refuse(409, 'Сначала включите двухэтапный вход'),
  );

  routes.async('POST /api/me/2fa/disable', proved, ({ me }) => {
    forget(me);
    turn(me, false);
  });

  return {
    hasApp: (userId) => !!db.get('authenticators', userId)?.confirmed,
    takes(userId, code) {
      const app = db.get('authenticators', userId);
      // A step found here is above `app.used`, or above 0 without one, so it is never falsy.
      const used = app?.confirmed && stepOf(sealing.open(app.secret), code.replace(/\s/g, ''), app.used);
      if (app && used) db.change('authenticators', app, { used });
      // Deleting is the check: it finds a row once, and the next try with the same code finds
      // none.
      return !!used || !!db.delete('backup_codes', userId, marked(userId, code));
    },
  };
}
