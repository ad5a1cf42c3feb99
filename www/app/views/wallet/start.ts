import { bus } from '#core/bus';
import { ls } from '#core/ls';
import { untilLoaded } from '#core/net/untilanswered';

// Money that comes from elsewhere is told at any time; what tells it loads then.
bus.on('ws:notify', (notice) => {
  if (notice.kind === 'topup' || notice.kind === 'withdraw') void import('./news').then(({ tellMoney }) => tellMoney(notice));
});

// An earlier page has paid, and was closed before it had an answer.
bus.on('start:online', () => {
  if (ls.keys('order_').length) void untilLoaded(() => import('#components/pay')).then(({ settleLeft }) => settleLeft());
});
