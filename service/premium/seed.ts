/*
 * Gives two of the first users their looks and a year's subscription.
 */
import type { Seed } from '../base/seed';
import type { UserRow } from '../people/tables';
import { grantPremium } from './term';

/** Subscribers in the first data, with their looks. */
const SUBSCRIBERS: Record<string, (seed: Seed) => Partial<UserRow>> = {
  // A function, because the cover has to be uploaded through the seed first.
  marina: (seed) => ({
    name_style: 'ocean',
    emoji_status: '🌈',
    profile_theme: 'sunset',
    cover_video: seed.upload('messages/seed/train.webm', 'video/webm'),
  }),
  kostya: () => ({ name_style: 'gold', profile_theme: 'night' }),
};

export function seedPremium(seed: Seed): void {
  for (const [name, looks] of Object.entries(SUBSCRIBERS)) {
    const user = seed.user(name);
    // Looks go first, so the user that grantPremium reads and announces already has them.
    seed.service.db.change('users', user, looks(seed));
    grantPremium(seed.service, user.id, 12);
  }
}
