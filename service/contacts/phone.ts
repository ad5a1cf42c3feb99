/*
 * Binds a phone number to an account in two requests: the first keeps the number with a printed
 * six-digit code, the second compares the code and writes to `phones`. What waits for a code is
 * held in memory, one entry for each user, so a new request replaces the earlier one and a restart
 * drops them all.
 */
import { randomInt } from 'node:crypto';
import { typedPhone } from '#common/account/contactkeys';
import type { OwnPhone } from '#common/types';
import { Attempts } from '../base/attempts';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';

/** Verifies phone numbers by a code in a text message. */

const CODE_LIVES = 10 * 60_000;

/** "+7 900 123-45-67" */
const written = (digits: string): string => `+${digits}`.replace(/^\+7(\d{3})(\d{3})(\d\d)(\d\d)$/, '+7 $1 $2-$3-$4');

export function phones(service: Service): void {
  const { db, routes, print } = service;
  const attempts: Attempts = new Attempts();
  const waiting = new Map<number, { phone: string; code: string; until: number }>();

  const phoneOf = (id: number) => {
    const phone = db.get('phones', id)?.phone;
    return phone ? written(phone) : null;
  };

  routes.on('GET /api/me/phone', ({ me }): OwnPhone => ({ phone: phoneOf(me.id), sms: true }));

  routes.on('POST /api/me/phone', ({ me, body }) => {
    const phone = typedPhone(check.text(body.phone, 'Номер телефона', 40)) ?? refuse(400, 'Проверьте номер телефона');
    // Requests are counted both for the user and for the number, so changing just one of them
    // doesn't start a fresh count.
    for (const key of [`send ${me.id}`, `send ${phone}`]) {
      attempts.check(key);
      attempts.count(key);
    }
    // Padding keeps the length at six: 4217 becomes "004217". The code stays a string, so its
    // zeros count in the comparison.
    const code = String(randomInt(1_000_000)).padStart(6, '0');
    waiting.set(me.id, { phone, code, until: Date.now() + CODE_LIVES });
    print(`Code for ${written(phone)}: ${code}`);
    return { sent_to: written(phone) };
  });

  routes.on('POST /api/me/phone/confirm', ({ me, body }) => {
    const sent = waiting.get(me.id);
    if (!sent || sent.until < Date.now()) refuse(400, 'Код устарел. Начните ещё раз');
    const key = `code ${me.id}`;
    attempts.check(key);
    if (check.text(body.code, 'Код', 20) !== sent.code) attempts.fail(key, 'Неверный код');
    // Success clears the counts for wrong codes and for sending, and the entry goes too, so a code
    // works once.
    for (const over of [key, `send ${me.id}`, `send ${sent.phone}`]) attempts.forget(over);
    waiting.delete(me.id);
    // When a number belongs to another person now, the earlier owner loses it.
    db.run`DELETE FROM phones WHERE phone = ${sent.phone}`;
    // The triggers on `phones` mark the old and the new owner in `untraced`, and the next
    // discovery makes their hashes anew.
    db.put('phones', { user_id: me.id, phone: sent.phone });
    service.realtime.send([me.id], 'me:refresh', {});
    return { phone: phoneOf(me.id) };
  });

  routes.on('DELETE /api/me/phone', ({ me }) => void db.delete('phones', me.id));
}
