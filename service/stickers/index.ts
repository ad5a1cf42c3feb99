/*
 * Joins stickers and emoji to the service as an area that needs `messages`, and registers their
 * routes on start.
 */
import type { Area } from '../base/service';
import { customEmoji } from './emoji';
import { sticker } from './kind';
import { packs } from './packs';
import { notes, seedPacks } from './seed';
import { steps } from './tables';

export default {
  needs: ['messages'],
  steps,
  start(service) {
    packs(service);
    customEmoji(service);
  },
  kinds: { sticker },
  notes,
  seed: seedPacks,
} satisfies Area;
