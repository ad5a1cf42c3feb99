import { notYet } from '#core/notyet';
import type { Chat } from '#core/types';

export const openInvite = notYet<[code: string]>('openInvite');

/** Who can come in, and by which links. */
export const linksPage = notYet<[chat: Chat, onChange?: () => void]>('linksPage');
