/*
 * Announces a group call and lets the user join from the announcement. `showRing` puts up a
 * banner; unless the call is a stream, it also starts the ringtone, tells `phone` and records the
 * ring in `ringing`, which holds one at a time. Timeout, refusal, joining elsewhere and the end of
 * the page all go through that record's `stop`. `answer` does the joining, after the lock of the
 * chat has been passed.
 */
import { RINGS_FOR } from '#common/limits';
import './ring.css';
import type { ServerFrames } from '#common/types';
import { badge, card, face } from '#components/newscard';
import { after } from '#core/async';
import { bus } from '#core/bus';
import { running } from '#core/calls';
import { maskOf } from '#core/messages/preview';
import { state } from '#core/state';
import { banner } from '#kit/banner';
import { standAbove } from '#kit/gate';
import { html } from '#kit/html';
import { ringtone } from '#kit/sounds';
import { ensureUnlocked } from '#screens';
import { phone } from '../phone';
import type { CallPlace } from './call';
import { joinGroupCall } from './join';

type Ring = ServerFrames['gcall:ring'];

let ringing: { ring: Ring; stop(): void } | null = null;

/** Joins the call that rings. If the chat isn't in the list, only its title is known. */
async function answer({ chat_id, title, mode, from, video }: Ring): Promise<void> {
  const chat = state.chats.get(chat_id);
  if (chat && !(await ensureUnlocked(chat))) return;
  const place: CallPlace = chat ?? { id: chat_id, title };
  if (mode !== 'stream') return joinGroupCall(place, video);
  // The defaults come first, so that a known chat's own `active_call` overrides them. Without one,
  // the caller counts as host and the sole participant.
  const active_call = { mode, host: from.id, count: 1, participants: [], ...place.active_call };
  return joinGroupCall({ ...place, active_call }, false, mode);
}

/** Shows that a group call has started, with a ringtone unless it is a stream. */
export function showRing(ring: Ring): void {
  const { chat_id, mode, title, from, video } = ring;
  const chat = state.chats.get(chat_id);
  if (running.group || chat?.muted) return;
  const streams = mode === 'stream';
  const mask = maskOf(chat ?? {});
  const what = video ? 'видеозвонок' : 'звонок';
  const content = mask
    ? card(badge('🔒'), mask.title, streams ? '🔒 Прямой эфир' : '🔒 Групповой звонок')
    : streams
      ? card(face(chat ?? { title }), `🔴 ${title}`, `${from.name} в прямом эфире\u00a0· нажмите, чтобы смотреть`)
      : card(face(chat ?? { title }), title, `${from.name} зовёт в ${what}\u00a0· нажмите, чтобы войти`);
  const go = () => void answer(ring);
  // The open channel already shows the stream at its top.
  if (streams) return void (state.openChat === chat_id || banner(content, go));

  // A newer ring replaces the older one, so two ringtones can't overlap.
  ringing?.stop();
  const quiet = ringtone();
  const stop = () => {
    // Closing the banner may call `stop` again through `onGone`, and an old ring must not end a
    // newer one. So `ringing` is compared first and cleared before anything else is undone.
    if (ringing !== mine) return;
    ringing = null;
    cancel();
    quiet();
    phone.end(mine);
    hide();
    lower();
  };
  const mine = { ring, stop };
  const cancel = after(RINGS_FOR.many, stop);
  ringing = mine;
  phone.ring(mine, `${mask?.title ?? title}: групповой звонок`, video);
  const buttons = html`
    <button class="ring-news">${content}</button>
    <button class="btn small" data-quiet>Отклонить</button>`;
  // Dismissing the banner also stops the ringtone.
  const hide = banner(buttons, ({ target }) => (target as Element).closest('[data-quiet]') || go(), {
    lasts: RINGS_FOR.many,
    asks: true,
    onGone: stop,
  });
  const lower = standAbove(hide.el);
}

/** Stops the ringtone when the user joins on another device or the call ends. */
export function followRing({ chat_id, state: call }: ServerFrames['gcall:state']): void {
  if (ringing?.ring.chat_id !== chat_id) return;
  if (!call || call.participants.some(({ id }) => id === state.me?.id)) ringing.stop();
}

// Joining any group call ends the ring, whichever chat it came from.
bus.on('gcall:changed', () => running.group && ringing?.stop());
bus.on('page:end', () => ringing?.stop());
bus.on('native:call', (action) => {
  // The ring is read before `stop`, which sets `ringing` to null. Every action from the system
  // ends the ringing, but just `answer` joins.
  const ring = ringing?.ring;
  ringing?.stop();
  if (ring && action === 'answer') void answer(ring);
});
