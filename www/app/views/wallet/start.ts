import { bus } from '#core/bus';

// Money that comes from elsewhere is told at any time; what tells it loads then.
bus.on('ws:notify', (notice) => {
  if (notice.kind === 'topup' || notice.kind === 'withdraw') void import('./news').then(({ tellMoney }) => tellMoney(notice));
});
