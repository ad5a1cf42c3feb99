import { LENGTHS } from '../../www/app/core/limits';
import type { RightMap } from '../../www/app/core/types';
import * as check from '../base/check';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import { ADMIN_DEFAULTS, ADMIN_RIGHTS, type AdminRight } from '../chats/rightnames';
import { adminRightsOf, need } from '../chats/rights';
import type { ChatRow, MemberRow } from '../chats/tables';

/** Reads a map of rights: of keys that count here, each 1 or 0. */
export function rightMap(value: unknown, keys: readonly string[]): RightMap {
  const sent = check.fields(value, 'Права');
  return Object.fromEntries(keys.filter((key) => key in sent).map((key) => [key, sent[key] ? 1 : 0]));
}

/** What a request makes of an administrator, new or not. What it doesn't name stays as it was, and so does what the
 * giver doesn't have. */
export function rankFrom(
  service: Service,
  chat: ChatRow,
  giver: MemberRow,
  body: Body,
  other?: MemberRow,
): Pick<MemberRow, 'rights' | 'admin_title'> {
  need(service, chat, giver, 'add_admins', 'Администраторов назначают владелец и те, кому он это доверил');
  const sent = rightMap(body.rights ?? {}, Object.keys(ADMIN_RIGHTS));
  const own = adminRightsOf(service, chat, giver);
  const before: RightMap = other?.role === 'admin' ? (other.rights ?? ADMIN_DEFAULTS) : {};
  const rights = Object.fromEntries(
    (Object.keys(ADMIN_RIGHTS) as AdminRight[]).map((key) => [key, (own?.[key] ? sent[key] : undefined) ?? before[key] ?? 0]),
  );
  return {
    rights,
    admin_title: 'title' in body ? check.text(body.title, 'Должность', LENGTHS.rank) || null : (other?.admin_title ?? null),
  };
}
