/*
 * Finds the audience of a privacy rule in a person's settings, with one table for the defaults and
 * the list of rules.
 */
import type { Audience, PrivacyRule, PrivacySettings } from '../types';

/** The default of each rule. */
const USUAL: Record<PrivacyRule, Audience> = {
  avatar: 'all',
  posts: 'all',
  music: 'all',
  gifts: 'all',
  birthday: 'friends',
  friends: 'all',
  last_seen: 'all',
  messages: 'all',
  calls: 'all',
  groups: 'all',
  forwards: 'all',
  discover: 'all',
};

export const RULES = Object.keys(USUAL) as PrivacyRule[];
export const AUDIENCES: readonly Audience[] = ['all', 'contacts', 'friends', 'nobody'];

/**
 * A missing or null rule takes its default: `birthday` gives 'friends'.
 */
export const audienceOf = (privacy: PrivacySettings | undefined, rule: PrivacyRule): Audience => privacy?.[rule] ?? USUAL[rule];
