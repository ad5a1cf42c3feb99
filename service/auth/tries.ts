import { Attempts } from '../base/attempts';
import * as check from '../base/check';
import type { Call } from '../base/routes';
import { Sealing } from '../base/sealing';
import type { Service } from '../base/service';

/** After so many tries, all unknown devices together have to wait. */
const FROM_STRANGERS = 40;

/**
 * Limits tries to get into accounts, or to have codes sent. There are few for each IP address and, since attackers have many
 * addresses, a limit for all of them together. Devices that have signed out of the account before show a mark and don't count as
 * strangers; together, they have as many tries as one address. A mark ends with a new password, or when its session was ended from
 * another device.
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

  /**
   * Counts a try, and refuses during a wait. Returns when the next try is allowed, if not at once. Each kind of try, `what`, counts
   * apart.
   */
  begin(what: string, account: number | string, call: Call): number | undefined {
    const all = `${what} ${account}`;
    const isKnown = this.isKnown(account, call);
    // A stranger may have the same IP address as the owner, as in a café.
    const one = `${all} ${isKnown ? 'known' : call.ip}`;
    this.near.check(one);
    if (!isKnown) this.strange.check(all);
    return Math.max(this.near.count(one) ?? 0, (!isKnown && this.strange.count(all)) || 0) || undefined;
  }

  /** Forgets the tries for an account after the right secret. */
  end(what: string, account: number | string, { ip }: Call): void {
    for (const from of [ip, 'known']) this.near.forget(`${what} ${account} ${from}`);
    this.strange.forget(`${what} ${account}`);
  }
}
