/*
 * Turns the frames of two-person calls into changes of a `PairCall`: one goes from ringing to
 * answered once `since` is set, and to ended once `over` is set. The handlers find the call by its
 * id in the map that `pairCallsOf` keeps, and these two fields decide whether a frame acts, is
 * ignored or is answered with the reason why the call is over. Timers end calls that nobody
 * answers and later drop the ended ones. A block between the two people ends their call as well.
 */
import { RINGS_FOR } from '#common/limits';
import type { CallEnd, CallSignal } from '#common/records/calls';
import * as check from '../../base/check';
import type { Body } from '../../base/routes';
import type { Service } from '../../base/service';
import { privateChat } from '../../chats/members';
import { allows, isBlocked } from '../../people/privacy';
import { ringsOf } from '../rings';
import { PairCall, pairCallsOf, sideIn, tellOver } from './call';
import { followLines } from './lines';

/**
 * Both timers are set with the call's id as their key, so `answer` and `end` can cancel 'call
 * unanswered' without knowing when it is due.
 */
declare module '../../base/timers' {
  interface Due {
    'call unanswered': { id: string };
    'call forgotten': { id: string };
  }
}

/** The status in the chat when the called side refuses, by its reason. */
const STATUS = { hangup: 'declined', busy: 'busy', error: undefined, failed: undefined } as const;

/**
 * The caller's client chooses the id, so a repeated 'call:start' leads back to the same call.
 */
const idOf = ({ call_id }: Body): string => check.text(call_id, 'Звонок', 100, 1);

/**
 * Calls between two people. The service rings, and passes on the signals by which the devices connect. Sound and picture go
 * directly.
 */
export function pairs(service: Service): void {
  const { db, events, timers } = service;
  // Also puts stored calls back into the map, so the handlers find calls from before a restart.
  followLines(service);
  hearCallers(service);
  hearCalled(service);
  hearBoth(service);

  timers.on('call unanswered', ({ id }) => running(service, id)?.end('timeout'));
  // An ended call stays for three times `LINE_KEPT`, so that a window that comes back can still be
  // told the reason.
  timers.on('call forgotten', ({ id }) => {
    pairCallsOf(service).delete(id);
    db.delete('pair_calls', id);
  });
  // Both sides must be among these two people, so a call of one of them with somebody else goes
  // on. `end` only marks the call and leaves it in the map during this loop. 'cancelled' counts
  // only if nobody had answered.
  events.on('blocked', ({ by, other }) => {
    const isTheirs = ({ sides }: PairCall) => sides.every(({ user_id }) => user_id === by.id || user_id === other.id);
    for (const call of pairCallsOf(service).values()) if (!call.over && isTheirs(call)) call.end('hangup', 'cancelled');
  });
}

/**
 * Gives undefined for an ended call as for an unknown one. Code that needs the reason of an ended
 * call reads the map itself.
 */
function running(service: Service, id: string): PairCall | undefined {
  const call = pairCallsOf(service).get(id);
  return call?.over ? undefined : call;
}

function hearCallers(service: Service): void {
  const { db, events, realtime, timers } = service;
  const rings = ringsOf(service);
  realtime.hear('call:start', ({ me, link, body }) => {
    // The id stays taken until 'call forgotten', so a late repeat for an ended call doesn't ring
    // again.
    const id = idOf(body);
    // The caller repeats the frame after a lost connection.
    if (pairCallsOf(service).has(id)) return void running(service, id)?.sideOf(link);
    // No `PairCall` exists yet at this point, so a refusal leaves no row, timer or chat message
    // behind.
    const refuse = (reason: CallEnd) => realtime.pass([link], 'call:end', { call_id: id, reason });
    const user = db.get('users', check.id(body.to, 'Кому'));
    // These cases share one reason, so the caller can't tell a block from a missing account.
    if (!user || user.is_bot || user.id === me.id || isBlocked(service, me.id, user.id)) return refuse('unavailable');
    if (!allows(service, user, me.id, 'calls')) return refuse('privacy');
    if (rings.wait(me.id)) return refuse('busy');
    rings.take(me.id);
    // The called side has no session until `answer` replaces it, so `sideOf` can't match any of
    // their windows while it rings.
    const call = new PairCall(service, id, sideIn(link), { user_id: user.id, links: new Set() }, !!body.video);
    // `sideIn` starts with empty `links`. Without this step the caller's window would get neither
    // 'call:accepted' nor 'call:end'.
    call.sideOf(link);
    call.keep();
    call.ring(realtime.linksOf(user.id));
    timers.set('call unanswered', Date.now() + RINGS_FOR.one, { id }, id);
    const chat_id = privateChat(service, me.id, user.id).id;
    events.tell('calling', { call: id, chat_id, from: me, video: call.video, lasts: RINGS_FOR.one });
  });
}

function hearCalled(service: Service): void {
  const { realtime } = service;
  realtime.hear('call:ringing', ({ me, link, body }) => {
    const id = idOf(body);
    const call = running(service, id);
    // For an unknown or ended call the left side is undefined, which differs from the user's id,
    // so those cases also reach `tellOver`.
    if (call?.to.user_id !== me.id || call.since) return tellOver(service, link, id);
    realtime.pass(call.from.links, 'call:ringing', { call_id: id });
  });
  realtime.hear('call:accept', ({ me, link, body }) => {
    const id = idOf(body);
    const call = running(service, id);
    if (call?.to.user_id === me.id && !call.since) call.answer(link);
    // The answer is repeated after a lost connection.
    else if (call?.to.links.has(link)) call.sideOf(link);
    // Another device has already answered.
    else tellOver(service, link, id);
  });
}

function hearBoth(service: Service): void {
  const { realtime } = service;
  realtime.hear('call:signal', ({ link, body }) => {
    const id = idOf(body);
    const call = running(service, id);
    // The call has ended while this window was offline.
    if (!call) return realtime.pass([link], 'call:end', { call_id: id, reason: pairCallsOf(service).get(id)?.over ?? 'hangup' });
    // Signals contain IP addresses, so they only pass once the call is answered.
    const side = call.since && call.sideOf(link);
    // Signals before the answer, or from a session that has no part in the call, are dropped
    // without a reply.
    if (!side) return;
    const other = side === call.from ? call.to : call.from;
    realtime.pass(other.links, 'call:signal', { call_id: call.id, data: check.fields(body.data, 'Соединение') as unknown as CallSignal });
  });
  realtime.hear('call:end', ({ me, link, body }) => {
    const call = running(service, idOf(body));
    if (!call) return;
    const reason = check.oneOf(body.reason, ['hangup', 'error', 'failed', 'busy'] as const, 'Причина');
    // While it rings, any window of the called person may refuse. `STATUS` gives undefined for
    // 'error' and 'failed', so `end` falls back to 'missed'. With 'busy' the chat shows 'busy',
    // the caller hears 'busy', and the called person's other windows hear 'hangup'.
    if (!call.since && me.id === call.to.user_id) call.end(reason, STATUS[reason], link);
    else if (call.sideOf(link)) call.end(reason, 'cancelled', link);
  });
}
