import { Attempts } from '../base/attempts';
import * as check from '../base/check';
import type { Call } from '../base/routes';
import { Sealing } from '../base/sealing';
import type { Service } from '../base/service';

/** From so many tries on, all strange devices together have to wait. */
const FROM_STRANGERS = 40;

/**
 * Tries to get into accounts, or to have codes sent for them. Few come from each address and, as addresses are cheap, not many
 * from all of them together. Devices from which somebody has signed out show a mark, and go on whatever strangers do; together
 * they have as many tries as one address. The mark ends with a new password, or when the session is ended from elsewhere.
 */
export class Tries {
  private near = new Attempts();
  private strange = new Attempts(FROM_STRANGERS);
  private sealing: Sealing;

  constructor(private service: Service) {
    this.sealing = new Sealing(service);
    service.events.on('me record', ({ record, user, session }) => {
      if (session) record.device_mark = this.markOf(session.id, user.password);
    });
  }

  private markOf = (session: string, password?: string): string => this.sealing.mark(`device ${session} ${password}`);

  private isKnown(account: number | string, { body }: Call): boolean {
    const { db } = this.service;
    const marks = check.list(body.marks ?? [], 'Устройство', 20);
    const user = typeof account === 'number' && marks.length ? db.get('users', account) : undefined;
    if (!user) return false;
    const sessions = db.values<string>`
      SELECT id FROM sessions WHERE user_id = ${user.id} UNION SELECT id FROM left_sessions WHERE user_id = ${user.id}`;
    return sessions.some((session) => marks.includes(this.markOf(session, user.password)));
  }

  /** Refuses while a wait lasts, else counts, and gives the time of the next try when there is a wait. `what` keeps kinds of tries apart. */
  begin(what: string, account: number | string, call: Call): number | undefined {
    const all = `${what} ${account}`;
    const isKnown = this.isKnown(account, call);
    // Strangers may share the owner's address: in a café, behind a provider's.
    const one = `${all} ${isKnown ? 'known' : call.ip}`;
    this.near.check(one);
    if (!isKnown) this.strange.check(all);
    return Math.max(this.near.count(one) ?? 0, (!isKnown && this.strange.count(all)) || 0) || undefined;
  }

  /** The right secret was given: the tries for this account are forgotten. */
  end(what: string, account: number | string, { ip }: Call): void {
    for (const from of [ip, 'known']) this.near.forget(`${what} ${account} ${from}`);
    this.strange.forget(`${what} ${account}`);
  }
}
