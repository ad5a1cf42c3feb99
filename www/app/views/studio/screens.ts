import { notYet } from '#core/notyet';
import type { StudioBot } from './studio';

export const openDevStudio = notYet<[bot: StudioBot, onChange?: () => void]>('openDevStudio');

/** The page of a bot whose program is a single file. */
export const openScript = notYet<[bot: StudioBot, onChange?: () => void]>('openScript');

export const openDevDocs = notYet<[]>('openDevDocs');
