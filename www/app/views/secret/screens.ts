import { notYet } from '#core/notyet';
import type { User } from '#core/types';

export const startSecretChat = notYet<[user: User]>('startSecretChat');
