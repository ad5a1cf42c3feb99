import { lazy } from '#core/async';
import { bus } from '#core/bus';

const ring = lazy(() => import('./group/ring'));
let rang = false;
bus.on('ws:gcall:ring', (call) => {
  rang = true;
  void ring().then(({ showRing }) => showRing(call));
});
bus.on('ws:gcall:state', (call) => rang && void ring().then(({ followRing }) => followRing(call)));
