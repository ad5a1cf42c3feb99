/*
 * Maps words typed at the console to balance changes and decisions on withdrawals, and answers
 * each with a line of text.
 */
import type { Command } from '../base/commands';
import { userByName } from '../people/names';
import { adjust } from './books';
import { decide } from './withdrawals';

/** No bank is connected: whoever runs the service books payments in and out by these commands. */
export const commands: Record<string, Command> = {
  add: {
    usage: 'add anya 500',
    about: 'puts 500 ₽ on the balance of anya',
    run: (service, name, rubles) => {
      const user = userByName(service.db, name);
      // "12.5" becomes 1250 kopecks. A missing or unreadable amount becomes NaN, which fails
      // `amount > 0` just as zero and negative amounts do.
      const amount = Math.round(Number(rubles) * 100);
      if (!user || !(amount > 0)) return 'Who, and how much?';
      adjust(service, user.id, amount);
      return `${user.username} has ${amount / 100} ₽ more`;
    },
  },
  paid: {
    usage: 'paid 3',
    about: 'pays withdrawal 3 out',
    run: (service, id) => `${decide(service, Number(id), 'paid').amount} ₽ are paid out`,
  },
  reject: {
    usage: 'reject 3 why',
    about: 'gives the rubles of withdrawal 3 back',
    // The remaining words form one comment: `reject 3 wrong card` passes "wrong card".
    run: (service, id, ...why) => `${decide(service, Number(id), 'rejected', { comment: why.join(' ') }).amount} ₽ are back on the balance`,
  },
};
