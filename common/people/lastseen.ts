/*
 * Describes a user's presence by the first state that applies, so a banned person never shows as
 * online.
 */
import { ago } from '../format';
import type { User } from '../types';

export function lastSeen(user: Pick<User, 'is_bot' | 'online' | 'last_seen' | 'banned'> | null | undefined): string {
  if (!user) return '';
  if (user.is_bot) return 'бот';
  if (user.banned) return 'аккаунт заблокирован';
  if (user.online) return 'в сети';
  return `был(а) ${user.last_seen ? ago(user.last_seen) : 'недавно'}`;
}
