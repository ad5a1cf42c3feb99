import { after } from '#core/async';
import { bus } from '#core/bus';
import { ls } from '#core/ls';
import { untilLoaded } from '#core/net/untilanswered';

// Live locations from before a reload go on.
bus.on('start:online', () => {
  if (ls.keys('live_').length) after(1500, () => void untilLoaded(() => import('./tracker')).then(({ resumeLive }) => resumeLive()));
});
