import { notYet } from '#core/notyet';
import { opens } from '#kit/opens';
import type { StudioBot } from './studio';

export const openDevStudio = notYet<[bot: StudioBot, onChange?: () => void]>('openDevStudio');

/** The page of a bot whose program is a single file. */
export const openScript = notYet<[bot: StudioBot, onChange?: () => void]>('openScript');

/** What the scripts of bots can do. */
export const openDevDocs = opens(async () => (await import('./docs/page')).openDevDocs);
