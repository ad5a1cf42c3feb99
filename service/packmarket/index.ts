/*
 * Wires the market's two halves to one service and names the areas that have to start before it.
 * The seed fills the same market, and one command switches a pack's ban on and off.
 */
import { quoted } from '#common/format';
import { refuse } from '../base/refusal';
import type { Area } from '../base/service';
import { creator } from './creator';
import { market } from './market';
import { seedMarket } from './seed';

/** The market for sticker and emoji packs. */
export default {
  needs: ['stickers', 'wallet', 'premium'],
  start(service) {
    market(service);
    creator(service);
  },
  commands: {
    ban: {
      usage: 'ban 12',
      about: 'takes pack 12 out of the market, or lets it in again',
      run({ db }, id) {
        const pack = db.get('packs', Number(id)) ?? refuse(404, 'There is no such pack');
        // Either way the pack ends up unlisted, so a pack whose ban is lifted has to be listed
        // again.
        const { banned } = db.change('packs', pack, { banned: !pack.banned, listed: false });
        return `${quoted(pack.title)} ${banned ? 'is out of the market' : 'may be offered again'}`;
      },
    },
  },
  seed: seedMarket,
} satisfies Area;
