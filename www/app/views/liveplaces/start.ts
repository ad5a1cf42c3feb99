import { after } from '#core/async';
import { bus } from '#core/bus';
import { ls } from '#core/ls';
import { untilLoaded } from '#core/net/untilanswered';

// What was being shared from this device before the page ended goes on.
bus.on('start:online', () => {
  if (ls.keys('live_').length) after(1500, () => void untilLoaded(() => import('./tracker')).then(({ resumeLive }) => resumeLive()));
});
