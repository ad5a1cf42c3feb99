import { bus } from '#core/bus';
import { ls } from '#core/ls';
import { untilLoaded } from '#core/net/untilanswered';

// The module loads with the first notice about money.
bus.on('ws:notify', (notice) => {
  if (notice.kind === 'topup' || notice.kind === 'withdraw') void import('./news').then(({ tellMoney }) => tellMoney(notice));
});

// A page was closed during a payment: this finds out what became of it.
bus.on('start:online', () => {
  if (ls.keys('order_').length) void untilLoaded(() => import('#components/pay')).then(({ settleLeft }) => settleLeft());
});
