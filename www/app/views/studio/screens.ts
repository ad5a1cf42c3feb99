import { notYet } from '#core/notyet';
import type { User } from '#core/types';

export const openDevStudio = notYet<[bot: User, onChange?: () => void]>('openDevStudio');

export const openDevDocs = notYet<[]>('openDevDocs');
