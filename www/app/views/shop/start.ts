import { ignore } from '#core/async';
import { bus } from '#core/bus';
import { untilLoaded } from '#core/net/untilanswered';

// Conversations paint a bought background from what the device keeps of the catalogue.
bus.on(
  'start:online',
  () =>
    void untilLoaded(() => import('./catalogue'))
      .then(({ loadShop }) => loadShop())
      .catch(ignore),
);
