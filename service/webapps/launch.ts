import { createHmac, timingSafeEqual } from 'node:crypto';
import type { Service } from '../base/service';
import { personOf } from '../botapi/records';
import { tokenOf } from '../bots/mine';
import type { BotPerson } from '../bots/updates';
import type { UserRow } from '../people/tables';

/**
 * What a mini-app learns about the person who has opened it: a query string signed with the bot's token, in the form that bot
 * libraries expect.
 */

/** The person who has opened a mini-app. */
export interface Visitor extends BotPerson {
  language_code: string;
}

/** Launch data are valid for so many seconds: older ones may be stolen. */
const KEPT = 86_400;

const hmac = (key: string | Buffer, text: string): Buffer => createHmac('sha256', key).update(text).digest();

function signed(service: Service, bot: UserRow, fields: URLSearchParams): Buffer {
  const lines = [...fields].map(([name, value]) => `${name}=${value}`).sort();
  return hmac(hmac('WebAppData', tokenOf(service, bot)), lines.join('\n'));
}

/** The signed launch data. Empty fields are left out. */
export function launchData(service: Service, bot: UserRow, visitor: UserRow, more: Record<string, string>): string {
  const user: Visitor = { ...personOf(service, visitor), language_code: 'ru' };
  const fields = new URLSearchParams({ ...more, user: JSON.stringify(user), auth_date: String(Math.floor(Date.now() / 1000)) });
  for (const [field, value] of [...fields]) if (!value) fields.delete(field);
  fields.append('hash', signed(service, bot, fields).toString('hex'));
  return fields.toString();
}

/** The person in the launch data that a page has sent. Undefined if they are forged or too old. */
export function visitorOf(service: Service, bot: UserRow, data: string | undefined): Visitor | undefined {
  const fields = new URLSearchParams(data);
  const hash = Buffer.from(fields.get('hash') ?? '', 'hex');
  fields.delete('hash');
  const expected = signed(service, bot, fields);
  if (hash.length !== expected.length || !timingSafeEqual(hash, expected)) return undefined;
  if (Number(fields.get('auth_date')) < Date.now() / 1000 - KEPT) return undefined;
  return JSON.parse(fields.get('user') ?? 'null') ?? undefined;
}
