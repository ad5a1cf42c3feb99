import { createHmac, timingSafeEqual } from 'node:crypto';
import type { Service } from '../base/service';
import { personOf } from '../botapi/records';
import { tokenOf } from '../bots/mine';
import type { BotPerson } from '../bots/updates';
import type { UserRow } from '../people/tables';

/**
 * What a mini-app learns about who has opened it: a query string that the bot's token signs, in the form that bots' libraries
 * know. Whoever has the token can tell whether it is true, and nobody else can make one.
 */

/** Whoever has opened a mini-app, as its page and its bot know them. */
export interface Visitor extends BotPerson {
  language_code: string;
}

/** Data that somebody kept for longer may have been stolen since. */
const KEPT = 86_400;

const hmac = (key: string | Buffer, text: string): Buffer => createHmac('sha256', key).update(text).digest();

function signed(service: Service, bot: UserRow, fields: URLSearchParams): Buffer {
  const lines = [...fields].map(([name, value]) => `${name}=${value}`).sort();
  return hmac(hmac('WebAppData', tokenOf(service, bot)), lines.join('\n'));
}

/** The signed launch data of one opening. Fields without a value stay out. */
export function launchData(service: Service, bot: UserRow, visitor: UserRow, more: Record<string, string>): string {
  const user: Visitor = { ...personOf(service, visitor), language_code: 'ru' };
  const fields = new URLSearchParams({ ...more, user: JSON.stringify(user), auth_date: String(Math.floor(Date.now() / 1000)) });
  for (const [field, value] of [...fields]) if (!value) fields.delete(field);
  fields.append('hash', signed(service, bot, fields).toString('hex'));
  return fields.toString();
}

/** Who has opened a mini-app of this bot, by the launch data that its page sends along; nobody when these aren't true or too old. */
export function visitorOf(service: Service, bot: UserRow, data: string | undefined): Visitor | undefined {
  const fields = new URLSearchParams(data);
  const hash = Buffer.from(fields.get('hash') ?? '', 'hex');
  fields.delete('hash');
  const expected = signed(service, bot, fields);
  if (hash.length !== expected.length || !timingSafeEqual(hash, expected)) return undefined;
  if (Number(fields.get('auth_date')) < Date.now() / 1000 - KEPT) return undefined;
  return JSON.parse(fields.get('user') ?? 'null') ?? undefined;
}
