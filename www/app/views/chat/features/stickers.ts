import { sticker } from '../bubbles/sticker';
import type { Feature } from '../feature';

export const feature: Feature = { bubbles: { sticker } };
