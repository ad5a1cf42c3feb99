import { ignore } from '#core/async';
import { bus } from '#core/bus';
import { untilLoaded } from '#core/net/untilanswered';

// Conversations paint a bought background from what the device keeps of the catalogue. It may be bought on another one.
for (const event of ['start:online', 'ws:me:refresh'] as const)
  bus.on(
    event,
    () =>
      void untilLoaded(() => import('./catalogue'))
        .then(({ loadShop }) => loadShop())
        .catch(ignore),
  );
