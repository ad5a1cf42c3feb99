import { ADMIN_RIGHTS, type AdminRight, RIGHTS, type Right } from '#common/chats/rights';
import { quoted } from '#common/format';
import { LENGTHS } from '#common/limits';
import type { RightMap } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import { ADMIN_DEFAULTS, adminRightsOf, type ChatRights, everyoneIn, need, needOwn, rightsOf } from '../chats/rights';
import type { ChatRow, MemberRow, RoleRow } from '../chats/tables';

/** Reads a map of rights from a request. Unknown keys are dropped. */
export function rightMap(value: unknown, keys: readonly string[]): RightMap {
  const sent = check.fields(value, 'Права');
  return Object.fromEntries(keys.filter((key) => key in sent).map((key) => [key, sent[key] ? 1 : 0]));
}

/** The rights that differ between two maps. */
export const changedRights = (before: RightMap, after: RightMap): string[] =>
  [...new Set([...Object.keys(before), ...Object.keys(after)])].filter((key) => !before[key] !== !after[key]);

/** `changedRights` in words, for a server's log. */
export const changedInWords = (
  before: RightMap,
  after: RightMap,
  labelFor = (key: string): string => RIGHTS[key as Right].label,
): string[] =>
  changedRights(before, after).map((key) => {
    const label = labelFor(key);
    return label.charAt(0).toLowerCase() + label.slice(1);
  });

/** Reads what all members may do from a request. */
export function everyoneFrom(service: Service, chat: ChatRow, member: MemberRow, value: unknown, keys: readonly string[]): RightMap {
  const before = everyoneIn(chat);
  const perms = rightMap(value, keys);
  needOwn(rightsOf(service, chat, member), changedRights(before, { ...before, ...perms }));
  return { ...chat.perms, ...perms };
}

/** Refuses to give or take a role that allows more than the giver may do, in the whole chat or in one channel. */
export function needAllOf(service: Service, rights: ChatRights, member: MemberRow, role: RoleRow): void {
  needOwn(rightsOf(service, rights.chat, member), changedRights({}, role.perms));
  for (const topic of rights.topics.values()) {
    const { allow = [], deny = [] } = rights.overwritesOf(topic)?.roles[role.id] ?? {};
    const own = rights.of(member, topic.id);
    if ([...allow, ...deny].some((right) => !own.has(right as Right)))
      refuse(403, `Роль ${quoted(role.name)} меняет в каналах права, которых нет у вас`);
  }
}

/**
 * Reads the rank of an administrator from a request. Rights that it doesn't name, or that the giver doesn't have, stay as they
 * were.
 */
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
