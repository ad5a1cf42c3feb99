/*
 * Words a privacy rule as the name of its audience and the numbers of its exceptions, by default
 * from the user's present settings.
 */
import { audienceOf } from '#common/people/privacy';
import type { Audience, PrivacyRule, PrivacySettings } from '#common/types';
import { privacyNow } from '#core/account/changeme';

export const AUDIENCE_NAMES: Record<Audience, string> = { all: 'Все', contacts: 'Мои контакты', friends: 'Мои друзья', nobody: 'Никто' };

/** A privacy rule in a few words, with its numbers of exceptions: "Мои друзья (−1, +4)". */
export function privacyLabel(rule: PrivacyRule, privacy: PrivacySettings = privacyNow()): string {
  const audience = audienceOf(privacy, rule);
  const { allow = [], deny = [] } = privacy.exc?.[rule] ?? {};
  // Exceptions without effect are left out: "nobody" can't lose people, "all" can't gain any. With
  // 1 denied and 4 allowed, contacts get "(−1, +4)", all "(−1)" and nobody "(+4)".
  const parts = [audience !== 'nobody' && deny.length && `−${deny.length}`, audience !== 'all' && allow.length && `+${allow.length}`];
  const exceptions = parts.filter(Boolean).join(', ');
  return AUDIENCE_NAMES[audience] + (exceptions && ` (${exceptions})`);
}
