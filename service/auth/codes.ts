import { randomInt } from 'node:crypto';
import { CODE_LIVES } from '#common/limits';
import { Attempts } from '../base/attempts';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body, Call } from '../base/routes';
import { secret } from '../base/secret';
import type { Service } from '../base/service';
import { privateChat } from '../chats/members';
import { letter } from '../mail/letter';
import { post } from '../messages/posting';
import { userByName } from '../people/names';
import type { UserRow } from '../people/tables';
import { deviceOf, hashToken } from './sessions';
import type { TicketRow } from './tables';
import type { Tries } from './tries';
import type { SecondFactor } from './twofactor';

/** The account that sends codes to devices which are signed in. */
export const SECURITY = {
  name: 'Vantiro · Безопасность',
  username: 'vantiro_security',
  bio: 'Коды для входа и сообщения о безопасности',
  verified: true,
};

/** The account that a code is for. A new one has only an email address. */
const accountOf = ({ email, user_id }: Pick<TicketRow, 'email' | 'user_id'>): number | string => user_id ?? email.toLowerCase();

export const masked = (email: string): string => email.replace(/^(.)[^@]*/, '$1***');

/** Codes that are sent by mail or to signed-in devices, and the tickets that they confirm. */
export class Codes {
  private attempts = new Attempts();

  constructor(
    private service: Service,
    readonly second: SecondFactor,
    readonly tries: Tries,
  ) {}

  private count(ticket: Pick<TicketRow, 'kind' | 'email' | 'user_id'>, call: Call): void {
    this.tries.begin(ticket.kind, accountOf(ticket), call);
  }

  /** Creates a ticket and sends its code. Each counts as a try, since every new code could be guessed at anew. */
  send(fields: Omit<TicketRow, 'id' | 'code' | 'expires'>, call: Call): string {
    this.count(fields, call);
    this.service.db.run`DELETE FROM tickets WHERE expires < ${Date.now()}`;
    const ticket = secret();
    const code = String(randomInt(1_000_000)).padStart(6, '0');
    this.mail(this.service.db.add('tickets', { ...fields, id: hashToken(ticket), code, expires: Date.now() + CODE_LIVES }), call.body);
    return ticket;
  }

  private mail({ kind, email, code, user_id }: TicketRow, { device }: Body): void {
    if (email) letter(this.service, email, 'Код Vantiro', `Ваш код: ${code}\nНикому его не сообщайте.`, `Code for ${email}: ${code}`);
    if (kind !== '2fa' || !user_id) return;
    const sender_id = (userByName(this.service.db, SECURITY.username) as UserRow).id;
    const text = `Код для входа: **${code}**\nНикому его не сообщайте, даже если вас просят от имени Vantiro.`;
    post(this.service, { chat_id: privateChat(this.service, sender_id, user_id).id, sender_id, type: 'text', text });
    this.service.realtime.send([user_id], 'notify', { kind: 'login_code', code, device: deviceOf(device) });
  }

  ticketOf(body: Body, kind: TicketRow['kind']): TicketRow {
    const ticket = this.service.db.get('tickets', hashToken(check.text(body.ticket, 'Код', 100)));
    if (!ticket || ticket.kind !== kind || ticket.expires < Date.now()) refuse(400, 'Код устарел. Начните ещё раз');
    return ticket;
  }

  /** Returns the ticket if its code is right, and deletes it. Wrong codes count for the ticket. */
  redeem(call: Call, kind: TicketRow['kind']): TicketRow {
    const { body } = call;
    const ticket = this.ticketOf(body, kind);
    this.attempts.check(ticket.id);
    const code = check.text(body.code, 'Код', 20);
    const right = code === ticket.code || (kind === '2fa' && this.second.takes(ticket.user_id as number, code));
    if (!right) this.attempts.fail(ticket.id, 'Неверный код');
    this.attempts.forget(ticket.id);
    this.tries.end(kind, accountOf(ticket), call);
    this.service.db.delete('tickets', ticket.id);
    return ticket;
  }

  /** Sends the same code again. It counts as a try: the address may be that of somebody who never asked for a code. */
  resend(call: Call, kind: TicketRow['kind']): void {
    const ticket = this.ticketOf(call.body, kind);
    this.count(ticket, call);
    this.mail(ticket, call.body);
  }
}
