import { LINE_KEPT } from '#common/limits';
import type { CallEnd } from '#common/records/calls';
import { ownOf } from '../../base/own';
import type { Link } from '../../base/realtime';
import type { Service } from '../../base/service';
import { privateChat } from '../../chats/members';
import { post } from '../../messages/posting';
import { faceOf } from '../../people/records';

/** An answered call ends when both windows have been offline for so many ms. */
const UNHEARD = 60 * 60_000;

/** One side of a call. After a reconnect, `links` has all windows of the session until the one with the call sends a frame. */
export interface Side {
  user_id: number;
  session?: string;
  links: Set<Link>;
  /** The window with the call. Undefined while it is offline, also if a reloaded page of the session is connected. */
  window?: Link;
}

/** Calls between two people by id: current ones, and those that have just ended. */
export const pairCallsOf = ownOf(() => new Map<string, PairCall>());

export const sideIn = ({ session: { id, user_id } }: Link): Side => ({ user_id, session: id, links: new Set() });

/** A call between two people. */
export class PairCall {
  /** When it was answered. */
  since?: number;
  /** Why it ended, for a window that was offline then. */
  over?: CallEnd;

  constructor(
    private readonly service: Service,
    readonly id: string,
    readonly from: Side,
    public to: Side,
    readonly video: boolean,
  ) {
    pairCallsOf(service).set(id, this);
  }

  get sides(): Side[] {
    return [this.from, this.to];
  }

  /** Their private chat. */
  private get chatId(): number {
    return privateChat(this.service, this.from.user_id, this.to.user_id).id;
  }

  /** Stores the call for the next start of the service. */
  keep(): void {
    const { id, from, to, video, since, over } = this;
    const devices = { from_id: from.user_id, from_session: from.session, to_id: to.user_id, to_session: to.session };
    this.service.db.put('pair_calls', { id, ...devices, video, since, over });
  }

  /** The side that a window belongs to. The window becomes the one with the call. */
  sideOf(link: Link): Side | undefined {
    const side = this.sides.find(({ session }) => session === link.session.id);
    if (!side) return undefined;
    Object.assign(side, { links: new Set([link]), window: link });
    if (this.from.window || this.since) this.service.timers.cancel('call line lost', this.id);
    return side;
  }

  /**
   * A window has disconnected. Sound and picture don't pass through the service, so an answered call may go on: its devices know,
   * and end it. The service only ends a call when neither window comes back.
   */
  loseLine(): void {
    const { service, id, from, to, since } = this;
    if (since && (from.window || to.window)) return;
    const now = Date.now();
    service.timers.set('call line lost', now + (since ? UNHEARD : LINE_KEPT), { id, at: now }, id);
  }

  ring(links: Link[]): void {
    const { service, id, from, to, video } = this;
    const user = service.db.get('users', from.user_id);
    if (user) service.realtime.pass(links, 'call:incoming', { call_id: id, from: faceOf(service, user, to.user_id), video });
  }

  private stopRinging(): void {
    this.service.events.tell('ring over', { call: this.id, chat_id: this.chatId });
  }

  /** The called person answers in this window. */
  answer(link: Link): void {
    const { service, id, from } = this;
    this.since = Date.now();
    this.to = sideIn(link);
    this.sideOf(link);
    this.keep();
    this.stopRinging();
    service.timers.cancel('call unanswered', id);
    for (const other of service.realtime.linksOf(this.to.user_id)) if (other !== link) tellOver(service, other, id);
    service.realtime.pass(from.links, 'call:accepted', { call_id: id });
  }

  /**
   * Ends the call for all windows except `knows`. `status` is shown in the chat for a call without an answer. `at` is when the
   * conversation ended.
   */
  end(reason: CallEnd, status = 'missed', knows?: Link, at = Date.now()): void {
    const { service, id, from, to, since, video } = this;
    const { timers, realtime } = service;
    this.over = reason;
    this.keep();
    if (!since) this.stopRinging();
    timers.cancel('call unanswered', id);
    timers.cancel('call line lost', id);
    timers.set('call forgotten', Date.now() + LINE_KEPT * 3, { id }, id);
    const tell = (links: Iterable<Link>, why: CallEnd) =>
      realtime.pass(
        [...links].filter((link) => link !== knows),
        'call:end',
        { call_id: id, reason: why },
      );
    tell(from.links, reason);
    // The busy line is that of the called person: their other windows would say it of the caller.
    tell(since ? to.links : realtime.linksOf(to.user_id), reason === 'busy' ? 'hangup' : reason);
    if (!since && this.meetsAnother()) return;
    const media = since ? { status: 'done', video, duration: Math.round((at - since) / 1000) } : { status, video };
    post(service, { chat_id: this.chatId, sender_id: from.user_id, type: 'call', media });
  }

  /** Both have called each other at the same time, and talk in the other call. */
  private meetsAnother(): boolean {
    const all = [...pairCallsOf(this.service).values()];
    return all.some(({ from, to, over }) => !over && from.user_id === this.to.user_id && to.user_id === this.from.user_id);
  }
}

/** Tells a window why its call is over. It may still ring although the call was taken in another window, or have missed the end. */
export function tellOver(service: Service, link: Link, id: string): void {
  const call = pairCallsOf(service).get(id);
  const answered = call?.to.session === link.session.id ? 'answered_in_window' : 'answered_elsewhere';
  const reason = call?.since ? answered : (call?.over ?? 'hangup');
  service.realtime.pass([link], 'call:end', { call_id: id, reason });
}
