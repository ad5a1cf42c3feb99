import { LINE_KEPT } from '#common/limits';
import type { CallEnd } from '#common/records/calls';
import { ownOf } from '../../base/own';
import type { Link } from '../../base/realtime';
import type { Service } from '../../base/service';
import { privateChat } from '../../chats/members';
import { post } from '../../messages/posting';
import { faceOf } from '../../people/records';

/** A call in which both have answered, and of which neither says anything any more, is over after so many ms. */
const UNHEARD = 60 * 60_000;

/** One of the two, and the windows that may be the one with the call: more than one after a lost line, until it speaks. */
export interface Side {
  user_id: number;
  session?: string;
  links: Set<Link>;
  /** The one with the call; none while its line is lost. A page that was loaded anew is connected, too, but knows of no call. */
  window?: Link;
}

/** The calls of two that go on, and those that are just over, by their ids. */
export const pairCallsOf = ownOf(() => new Map<string, PairCall>());

export const sideIn = ({ session: { id, user_id } }: Link): Side => ({ user_id, session: id, links: new Set() });

/** A call of one person with another. */
export class PairCall {
  /** When it was answered. */
  since?: number;
  /** Why it ended, for a window that wasn't there to hear it. */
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

  /** The chat of the two. */
  private get chatId(): number {
    return privateChat(this.service, this.from.user_id, this.to.user_id).id;
  }

  /** For the service's next start. */
  keep(): void {
    const { id, from, to, video, since, over } = this;
    const devices = { from_id: from.user_id, from_session: from.session, to_id: to.user_id, to_session: to.session };
    this.service.db.put('pair_calls', { id, ...devices, video, since, over });
  }

  /** The side that a window speaks for. From then on it is the one that has the call. */
  sideOf(link: Link): Side | undefined {
    const side = this.sides.find(({ session }) => session === link.session.id);
    if (!side) return undefined;
    Object.assign(side, { links: new Set([link]), window: link });
    if (this.from.window || this.since) this.service.timers.cancel('call line lost', this.id);
    return side;
  }

  /**
   * A window has lost its line. Sound and picture go past the service, so the two may talk on: whether they do, their devices know.
   * The service itself ends only what nobody else can end.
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

  /** The one who was called talks in this window. */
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
   * Ends it for all but the window that already knows. `status`: how the chat tells of a call that nobody answered. `at`: until when
   * they have talked.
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
    const links = [...from.links, ...(since ? to.links : realtime.linksOf(to.user_id))];
    const others = links.filter((link) => link !== knows);
    realtime.pass(others, 'call:end', { call_id: id, reason });
    if (!since && this.meetsAnother()) return;
    const media = since ? { status: 'done', video, duration: Math.round((at - since) / 1000) } : { status, video };
    post(service, { chat_id: this.chatId, sender_id: from.user_id, type: 'call', media });
  }

  /** They called each other at once, and talk in the other call. */
  private meetsAnother(): boolean {
    const all = [...pairCallsOf(this.service).values()];
    return all.some(({ from, to, over }) => !over && from.user_id === this.to.user_id && to.user_id === this.from.user_id);
  }
}

/**
 * Tells a window why a call is over for it. It may still ring, or answer, when the user has taken the call in another one, or when
 * its line was lost.
 */
export function tellOver(service: Service, link: Link, id: string): void {
  const call = pairCallsOf(service).get(id);
  const answered = call?.to.session === link.session.id ? 'answered_in_window' : 'answered_elsewhere';
  const reason = call?.since ? answered : (call?.over ?? 'hangup');
  service.realtime.pass([link], 'call:end', { call_id: id, reason });
}
