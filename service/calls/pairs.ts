import { LINE_KEPT, RINGS_FOR } from '#common/limits';
import type { CallEnd, CallSignal } from '#common/records/calls';
import * as check from '../base/check';
import type { Link } from '../base/realtime';
import type { Service } from '../base/service';
import { privateChat } from '../chats/members';
import { post } from '../messages/posting';
import { allows, isBlocked } from '../people/privacy';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { ringsOf } from './rings';
import type { PairCallRow } from './tables';

declare module '../base/timers' {
  interface Due {
    'call unanswered': { id: string };
    'call line lost': { id: string };
    'call forgotten': { id: string };
  }
}

/** One of the two, and the windows that may be the one with the call: more than one after a lost line, until it speaks. */
interface Side {
  user_id: number;
  session?: string;
  links: Set<Link>;
  /** The one with the call; none while its line is lost. A page that was loaded anew is connected, too, but knows of no call. */
  window?: Link;
}

interface PairCall {
  id: string;
  from: Side;
  to: Side;
  video: boolean;
  /** When it was answered. */
  since?: number;
  /** Why it ended, for a window that wasn't there to hear it. */
  over?: CallEnd;
}

/** How the chat tells of a call that nobody answered. */
const STATUS: Record<string, string> = { timeout: 'missed', busy: 'busy', hangup: 'declined' };
const REASONS = ['hangup', 'error', 'failed', 'busy'] as const;

/** Calls of one person with another. Sound and picture go past the service: it rings, and passes on how the two can connect. */
export function pairs(service: Service): void {
  const { db, events, realtime, timers } = service;
  const calls = new Map<string, PairCall>();
  const rings = ringsOf(service);
  const known = (value: unknown): PairCall | undefined => {
    const call = calls.get(value as string);
    return call?.over ? undefined : call;
  };
  const sidesOf = ({ from, to }: PairCall): Side[] => [from, to];
  const keep = ({ id, from, to, video, since, over }: PairCall) =>
    db.put('pair_calls', {
      id,
      from_id: from.user_id,
      from_session: from.session,
      to_id: to.user_id,
      to_session: to.session,
      video,
      since,
      over,
    });
  // After a restart both windows come back to their call, and their places are kept as after a lost line.
  for (const { id, from_id, from_session, to_id, to_session, video, since, over } of db.all<PairCallRow>`SELECT * FROM pair_calls`) {
    const [from, to] = [
      { user_id: from_id, session: from_session, links: new Set<Link>() },
      { user_id: to_id, session: to_session, links: new Set<Link>() },
    ];
    calls.set(id, { id, from, to, video: !!video, since, over });
    if (!over) timers.set('call line lost', Date.now() + LINE_KEPT, { id }, id);
  }

  const caller = (user: UserRow, reader: number) => faceOf(service, user, reader);

  /** The side that a window speaks for. From then on it is the one that has the call. */
  const sideOf = (call: PairCall, link: Link): Side | undefined => {
    const side = sidesOf(call).find(({ session }) => session === link.session.id);
    if (!side) return undefined;
    Object.assign(side, { links: new Set([link]), window: link });
    if (call.from.window && (!call.since || call.to.window)) timers.cancel('call line lost', call.id);
    return side;
  };

  const ring = (call: PairCall, links: Link[]) => {
    const user = db.get('users', call.from.user_id);
    if (user) realtime.pass(links, 'call:incoming', { call_id: call.id, from: caller(user, call.to.user_id), video: call.video });
  };

  const stopRinging = ({ id, from, to }: PairCall) =>
    events.tell('ring over', { call: id, chat_id: privateChat(service, from.user_id, to.user_id).id });

  /** Ends a call for all but the window that already knows. */
  const end = (call: PairCall, reason: CallEnd, status?: string, knows?: Link) => {
    call.over = reason;
    keep(call);
    if (!call.since) stopRinging(call);
    timers.cancel('call unanswered', call.id);
    timers.cancel('call line lost', call.id);
    timers.set('call forgotten', Date.now() + LINE_KEPT * 3, { id: call.id }, call.id);
    const links = [...call.from.links, ...(call.since ? call.to.links : realtime.linksOf(call.to.user_id))];
    realtime.pass(
      links.filter((link) => link !== knows),
      'call:end',
      { call_id: call.id, reason },
    );
    // They called each other at once, and talk in the other call.
    const meets = ({ from, to, over }: PairCall) => !over && from.user_id === call.to.user_id && to.user_id === call.from.user_id;
    if (!call.since && [...calls.values()].some(meets)) return;
    const media = call.since
      ? { status: 'done', video: call.video, duration: Math.round((Date.now() - call.since) / 1000) }
      : { status: status ?? 'missed', video: call.video };
    const chat = privateChat(service, call.from.user_id, call.to.user_id);
    post(service, { chat_id: chat.id, sender_id: call.from.user_id, type: 'call', media });
  };

  /**
   * Tells a window why a call is over for it. It may still ring, or answer, when the user has taken the call in another one, or when
   * its line was lost.
   */
  const tellOver = (link: Link, id: unknown) => {
    const call = calls.get(id as string);
    const answered = call?.to.session === link.session.id ? 'answered_in_window' : 'answered_elsewhere';
    const reason = call?.since ? answered : (call?.over ?? 'hangup');
    realtime.pass([link], 'call:end', { call_id: check.text(id, 'Звонок', 100, 1), reason });
  };

  realtime.hear('call:start', ({ me, link, body }) => {
    const id = check.text(body.call_id, 'Звонок', 100, 1);
    // Back after a lost line.
    if (calls.has(id)) return void (known(id) && sideOf(calls.get(id)!, link));
    const refused = (reason: CallEnd) => realtime.pass([link], 'call:end', { call_id: id, reason });
    const user = db.get('users', check.id(body.to, 'Кому'));
    if (!user || user.is_bot || user.id === me.id || isBlocked(service, me.id, user.id)) return refused('unavailable');
    if (!allows(service, user, me.id, 'calls')) return refused('privacy');
    if (rings.wait(me.id)) return refused('busy');
    rings.take(me.id);
    const from: Side = { user_id: me.id, session: link.session.id, links: new Set([link]), window: link };
    const call: PairCall = { id, from, to: { user_id: user.id, links: new Set() }, video: !!body.video };
    calls.set(id, call);
    keep(call);
    ring(call, realtime.linksOf(user.id));
    timers.set('call unanswered', Date.now() + RINGS_FOR.one, { id }, id);
    const chat_id = privateChat(service, me.id, user.id).id;
    events.tell('calling', { call: id, chat_id, from: me, video: call.video, lasts: RINGS_FOR.one });
  });

  realtime.hear('call:ringing', ({ me, link, body }) => {
    const call = known(body.call_id);
    if (call?.to.user_id !== me.id || call.since) return tellOver(link, body.call_id);
    realtime.pass(call.from.links, 'call:ringing', { call_id: call.id });
  });

  realtime.hear('call:accept', ({ me, link, body }) => {
    const call = known(body.call_id);
    // Another device may have been faster.
    if (call?.to.user_id !== me.id || call.since)
      return void (call?.to.links.has(link) ? sideOf(call, link) : tellOver(link, body.call_id));
    Object.assign(call, { since: Date.now(), to: { user_id: me.id, session: link.session.id, links: new Set([link]), window: link } });
    keep(call);
    stopRinging(call);
    timers.cancel('call unanswered', call.id);
    for (const other of realtime.linksOf(me.id)) if (other !== link) tellOver(other, call.id);
    realtime.pass(call.from.links, 'call:accepted', { call_id: call.id });
  });

  realtime.hear('call:signal', ({ link, body }) => {
    const call = known(body.call_id);
    // Nobody learns an address before the other has answered.
    const side = call?.since && sideOf(call, link);
    if (!side) return;
    const other = side === call.from ? call.to : call.from;
    realtime.pass(other.links, 'call:signal', { call_id: call.id, data: check.fields(body.data, 'Соединение') as unknown as CallSignal });
  });

  realtime.hear('call:end', ({ me, link, body }) => {
    const call = known(body.call_id);
    if (!call) return;
    const reason = check.oneOf(body.reason, REASONS, 'Причина');
    if (!call.since && me.id === call.to.user_id) end(call, reason, STATUS[reason], link);
    else if (sideOf(call, link)) end(call, reason, 'cancelled', link);
  });

  timers.on('call unanswered', ({ id }) => {
    const call = known(id);
    if (call) end(call, 'timeout');
  });
  timers.on('call line lost', ({ id }) => {
    const call = known(id);
    if (call) end(call, 'lost', 'cancelled');
  });
  timers.on('call forgotten', ({ id }) => {
    calls.delete(id);
    db.delete('pair_calls', id);
  });

  events.on('blocked', ({ by, other }) => {
    const isTheirs = (call: PairCall) => sidesOf(call).every(({ user_id }) => user_id === by.id || user_id === other.id);
    for (const call of [...calls.values()]) if (!call.over && isTheirs(call)) end(call, 'hangup', 'cancelled');
  });

  events.on('disconnected', (link) => {
    for (const call of calls.values()) {
      const side = sidesOf(call).find(({ links }) => links.delete(link));
      if (side?.window !== link || call.over) continue;
      side.window = undefined;
      // Who has signed out doesn't come back.
      if (!db.get('sessions', link.session.id)) end(call, 'hangup', 'cancelled');
      else timers.set('call line lost', Date.now() + LINE_KEPT, { id: call.id }, call.id);
    }
  });

  events.on('connected', (link) => {
    for (const call of calls.values()) {
      const side = sidesOf(call).find(({ session }) => session === link.session.id);
      if (call.over) {
        if (side) realtime.pass([link], 'call:end', { call_id: call.id, reason: call.over });
        continue;
      }
      if (!call.since && call.to.user_id === link.session.user_id) ring(call, [link]);
      if (!side) continue;
      side.links.add(link);
      // What was said meanwhile is lost.
      if (side === call.from && call.since) realtime.pass([link], 'call:accepted', { call_id: call.id });
    }
  });
}
