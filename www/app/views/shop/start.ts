import { ignore } from '#core/async';
import { bus } from '#core/bus';
import { untilLoaded } from '#core/net/untilanswered';

// Conversations take the CSS of wallpapers from the stored catalogue. The user may have bought one on another device.
for (const event of ['start:online', 'ws:me:refresh'] as const)
  bus.on(
    event,
    () =>
      void untilLoaded(() => import('./catalogue'))
        .then(({ loadShop }) => loadShop())
        .catch(ignore),
  );
