import { Attempts } from '../base/attempts';
import * as check from '../base/check';
import type { Call } from '../base/routes';
import { Sealing } from '../base/sealing';
import type { Service } from '../base/service';

/** From so many tries on, all strange devices together have to wait. */
const FROM_STRANGERS = 40;

/**
 * Tries to get into accounts, or to have codes sent for them. Few come from each address and, as addresses are cheap, not many
 * from all of them together. Devices on which somebody was signed in show a mark, and go on whatever strangers do.
 */
export class Tries {
  private near = new Attempts();
  private strange = new Attempts(FROM_STRANGERS);
  private sealing: Sealing;

  constructor(service: Service) {
    this.sealing = new Sealing(service);
    service.events.on('me record', ({ record, user }) => {
      record.device_mark = this.markOf(user.id);
    });
  }

  private markOf = (account: number | string): string => this.sealing.mark(`device ${account}`);

  private isKnown = (account: number | string, { body }: Call): boolean =>
    check.list(body.marks ?? [], 'Устройство', 20).includes(this.markOf(account));

  /** Refuses while a wait lasts, else counts, and gives the time of the next try when there is a wait. `what` keeps kinds of tries apart. */
  begin(what: string, account: number | string, call: Call): number | undefined {
    const all = `${what} ${account}`;
    const isKnown = this.isKnown(account, call);
    // Strangers may share the owner's address: in a café, behind a provider's.
    const one = `${all} ${call.ip}${isKnown ? ' known' : ''}`;
    this.near.check(one);
    if (!isKnown) this.strange.check(all);
    return Math.max(this.near.count(one) ?? 0, (!isKnown && this.strange.count(all)) || 0) || undefined;
  }

  /** The right secret was given: the tries for this account are forgotten. */
  end(what: string, account: number | string, { ip }: Call): void {
    for (const device of ['', ' known']) this.near.forget(`${what} ${account} ${ip}${device}`);
    this.strange.forget(`${what} ${account}`);
  }
}
