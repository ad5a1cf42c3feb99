/*
 * Decides what one person may see of another or do to them, and turns a request's privacy changes
 * into settings to store. `allows` is the central check, joining blocks, the closed profile,
 * exceptions, the audience, friendship and contacts in a fixed order of strength. `takesMessages`
 * builds on it and adds a way to answer. The time that `changedPrivacy` stamps on the message rule
 * is what `takesMessages` later compares with the owner's last message.
 */
import { merged } from '#common/merged';
import { AUDIENCES, audienceOf, RULES } from '#common/people/privacy';
import { SWITCHES } from '#common/people/switches';
import type { PrivacyRule, PrivacySettings } from '#common/types';
import * as check from '../base/check';
import type { Service } from '../base/service';
import { bondOf } from './friendship';
import type { UserRow } from './tables';

/** What only friends see of a closed profile, whatever its other rules say. */
const CLOSED: readonly PrivacyRule[] = ['posts', 'music', 'gifts', 'friends', 'birthday'];

const MOST_EXCEPTIONS = 1000;

/**
 * The direction matters: this tells whether `by` has blocked `whom`, not the reverse.
 */
export const isBlocked = ({ db }: Service, by: number, whom: number): boolean => !!db.get('blocks', by, whom);

export const areFriends = (service: Service, one: number, other: number): boolean => !!bondOf(service, one, other)?.accepted;

/** Whether a rule lets everybody in, without exceptions. */
export const isOpen = ({ privacy }: UserRow, rule: PrivacyRule): boolean =>
  audienceOf(privacy, rule) === 'all' && !privacy?.exc?.[rule]?.deny.length && !(privacy?.closed && CLOSED.includes(rule));

/** Whether somebody's profile is closed to this viewer. */
export const isClosed = (service: Service, owner: UserRow, viewer: number): boolean =>
  !!owner.privacy?.closed && owner.id !== viewer && !areFriends(service, owner.id, viewer);

/** Whether the owner lets this viewer see or do something. Exceptions are stronger than the audience. */
export function allows(service: Service, owner: UserRow, viewer: number, rule: PrivacyRule): boolean {
  if (owner.id === viewer) return true;
  // Stands before the open rules, or a blocked viewer would still see whatever is open to
  // everybody.
  if (isBlocked(service, owner.id, viewer)) return false;
  if (owner.is_bot || isOpen(owner, rule)) return true;
  // Stands before the exceptions: being on the allow list doesn't open a closed profile to
  // somebody who isn't a friend.
  if (CLOSED.includes(rule) && isClosed(service, owner, viewer)) return false;
  const { allow, deny } = owner.privacy?.exc?.[rule] ?? { allow: [], deny: [] };
  if (deny.includes(viewer)) return false;
  const audience = audienceOf(owner.privacy, rule);
  if (audience === 'all' || allow.includes(viewer)) return true;
  if (audience === 'nobody') return false;
  // Only 'friends' and 'contacts' are left here, and friends pass both. The contact must be in the
  // owner's list, not in the viewer's.
  return areFriends(service, owner.id, viewer) || (audience === 'contacts' && !!service.db.get('contacts', owner.id, viewer));
}

/**
 * Whether the owner takes messages from this writer in a chat. Somebody to whom the owner has written there since setting the rule
 * may answer.
 */
export function takesMessages(service: Service, owner: UserRow, writer: number, chatId: number): boolean {
  if (owner.gone) return false;
  if (allows(service, owner, writer, 'messages')) return true;
  const { exc, messages_since = 0 } = owner.privacy ?? {};
  // `allows` doesn't say why it refused, so the two refusals that an earlier message can't lift
  // are checked again.
  if (isBlocked(service, owner.id, writer) || exc?.messages?.deny.includes(writer)) return false;
  const wrote = service.db.number`SELECT max(created_at) FROM messages WHERE chat_id = ${chatId} AND sender_id = ${owner.id}`;
  return wrote > messages_since;
}

function exceptions(value: unknown, me: UserRow, rule: PrivacyRule): { allow: number[]; deny: number[] } {
  const sent = check.fields(value, 'Исключения');
  const lists = { allow: sent.allow, deny: sent.deny };
  // With `seen`, the lists are merged with those stored now; without it, the sent lists replace
  // them. Either way the result is still checked below.
  const { allow, deny } = sent.seen ? merged<typeof lists>(me.privacy?.exc?.[rule] ?? { allow: [], deny: [] }, sent.seen, lists) : lists;
  const never = check.ids(deny, 'Никогда не разрешать', MOST_EXCEPTIONS).filter((id) => id !== me.id);
  // Deny wins over allow: allow [5, 7] with deny [7] is stored as allow [5], deny [7].
  const always = check.ids(allow, 'Всегда разрешать', MOST_EXCEPTIONS).filter((id) => id !== me.id && !never.includes(id));
  return { allow: always, deny: never };
}

const ruleOf = (name: string): PrivacyRule => check.oneOf(name, RULES, 'Конфиденциальность');

/** The privacy settings after a request's changes. */
export function changedPrivacy(me: UserRow, value: unknown): PrivacySettings {
  // A copy, so that a refusal halfway through leaves the user's row as it was.
  const privacy = { ...me.privacy };
  for (const [name, given] of Object.entries(check.fields(value, 'Конфиденциальность'))) {
    const flag = SWITCHES.find((one) => one === name);
    if (flag) privacy[flag] = check.flag(given, 'Конфиденциальность');
    else if (name === 'exc') {
      for (const [rule, lists] of Object.entries(check.fields(given, 'Исключения')))
        privacy.exc = { ...privacy.exc, [rule]: exceptions(lists, me, ruleOf(rule)) };
    } else privacy[ruleOf(name)] = check.oneOf(given, AUDIENCES, 'Кто может');
    // Set even when the same audience is chosen again, which ends the right to answer older
    // messages. A change of exceptions alone leaves it.
    if (name === 'messages') privacy.messages_since = Date.now();
  }
  return privacy;
}
