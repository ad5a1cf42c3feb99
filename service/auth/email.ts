/*
 * Sets or changes the address of a signed-in account in two requests. The first stores a ticket
 * with a six-digit code and mails that code to the new address. The second compares the code,
 * checks again that the address is free, and only then writes it to the user. Both find the ticket
 * by an id made from the user's id, and share one `Attempts`.
 */
import { randomInt } from 'node:crypto';
import { CODE_LIVES, LENGTHS } from '#common/limits';
import { Attempts } from '../base/attempts';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import { letter, MAIL, needMail } from '../mail/letter';
import { userByEmail } from '../people/names';
import { meOf } from '../people/records';
import { prove } from './proof';

/** Requests to set or change the email address, which a mailed code confirms. */
export function ownAddress(service: Service): void {
  const { db, events, realtime, routes } = service;
  const attempts: Attempts = new Attempts();
  // One id per user, so a new request replaces the earlier ticket and only the latest code works.
  // Wrong codes count under this id too, so asking for another code doesn't clear their count.
  const ticketOf = (userId: number): string => `email ${userId}`;

  // The oldest accounts have no address.
  events.on('me record', ({ record, user }) => {
    record.mail_required = !user.email;
  });

  // The user's own address passes.
  const isFree = (email: string, userId: number) => {
    const owner = userByEmail(db, email);
    if (owner && owner.id !== userId) refuse(409, 'Эта почта уже привязана к другому аккаунту');
  };

  const addressIn = ({ email }: Body): string => {
    const address = check.text(email, 'Почта', LENGTHS.email);
    return MAIL.test(address) ? address : refuse(400, 'Проверьте адрес почты');
  };

  routes.async(
    'POST /api/me/email',
    async (call) => {
      // A malformed address is refused before the slow password check. The second step reads the
      // address again.
      addressIn(call.body);
      // With another address, the password could be reset, so this asks for the password.
      if (call.me.email) await prove(call, call.body.password);
      await needMail(service);
    },
    ({ me, body }) => {
      const email = addressIn(body);
      isFree(email, me.id);
      const sending = `mail ${me.id}`;
      // Requests for codes count per user, whatever address they name. A confirmed code clears the
      // count.
      attempts.check(sending);
      attempts.count(sending);
      const code = String(randomInt(1_000_000)).padStart(6, '0');
      db.put('tickets', { id: ticketOf(me.id), kind: 'email', email, code, user_id: me.id, expires: Date.now() + CODE_LIVES });
      letter(service, email, 'Код Vantiro', `Ваш код: ${code}\nНикому его не сообщайте.`, `Code for ${email}: ${code}`);
      return { email };
    },
  );

  routes.on('POST /api/me/email/confirm', ({ me, body }) => {
    const ticket = db.get('tickets', ticketOf(me.id));
    if (!ticket || ticket.expires < Date.now()) refuse(400, 'Код устарел. Запросите новый');
    attempts.check(ticket.id);
    // The lines below take the code for right, so `fail` must not return.
    if (check.text(body.code, 'Код', 20) !== ticket.code) attempts.fail(ticket.id, 'Неверный код');
    attempts.forget(ticket.id);
    attempts.forget(`mail ${me.id}`);
    // Another account may have taken the address since.
    isFree(ticket.email, me.id);
    db.delete('tickets', ticket.id);
    // The old address gets the letter. An account that had none, or confirms the same one again,
    // gets no letter.
    if (me.email && me.email !== ticket.email) {
      const text = 'У вашего аккаунта Vantiro теперь другая почта. Если это были не вы, смените пароль и завершите чужие сеансы';
      letter(service, me.email, 'Почта аккаунта изменена', text, `Letter to ${me.email}: ${text}`);
    }
    const user = db.change('users', me, { email: ticket.email });
    realtime.send([me.id], 'me:refresh', {});
    return { user: meOf(service, user) };
  });
}
