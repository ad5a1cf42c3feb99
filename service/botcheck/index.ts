import type { BotCheck } from '#common/records/gates';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import { peerOf } from '../chats/members';
import { setting } from '../duty/settings';
import { makePuzzle } from './puzzles';

/** People who write like a program have to solve a puzzle before they go on. */

/** Repeating a text more often than `spam_repeat` within so many ms is suspicious. */
const WITHIN = 60_000;
/** An answer within so many ms comes from a program. */
const GLANCE = 1000;

interface Suspicion extends ReturnType<typeof makePuzzle> {
  since: number;
}

function start(service: Service): void {
  const { db, events, routes } = service;
  const repeated = new Map<number, { text: string; times: number[] }>();
  const suspects = new Map<number, Suspicion>();

  const suspect = (userId: number): Suspicion => {
    const suspicion = { ...makePuzzle(), since: Date.now() };
    suspects.set(userId, suspicion);
    return suspicion;
  };

  events.on('posted', ({ chat, message: { sender_id, text } }) => {
    if (!sender_id || !text || chat.saved || db.get('users', sender_id)?.is_bot) return;
    // A key of a bot's keyboard sends the same text with each press.
    if (db.get('users', peerOf(chat, sender_id))?.is_bot) return;
    const now = Date.now();
    const before = repeated.get(sender_id);
    const times = [...(before?.text === text ? before.times : []), now].filter((time) => time > now - WITHIN);
    repeated.set(sender_id, { text, times });
    if (times.length >= setting(service, 'spam_repeat')) suspect(sender_id);
  });

  events.on('signed up', ({ user }) => {
    if (setting(service, 'captcha_enabled')) suspect(user.id);
  });

  events.on('writing', ({ member }) => {
    if (suspects.has(member.user_id)) refuse(403, 'Подтвердите, что вы человек', { bot_check: true });
  });

  routes.on('GET /api/botcheck', ({ me }): BotCheck => {
    const { puzzle } = (suspects.has(me.id) && suspect(me.id)) || { puzzle: { prompt: '', items: [] } };
    return { required: suspects.has(me.id), ...puzzle };
  });

  routes.on('POST /api/botcheck', ({ me, body }) => {
    const suspicion = suspects.get(me.id);
    if (!suspicion) return;
    const picks = check.ids(body.picks, 'Ответ', 20).sort();
    const right = picks.join() === suspicion.right.sort().join() && Date.now() > suspicion.since + GLANCE;
    if (!right) refuse(403, 'Неверно, попробуйте ещё раз', { next: suspect(me.id).puzzle });
    suspects.delete(me.id);
    repeated.delete(me.id);
  });
}

export default { needs: ['chats', 'messages'], start } satisfies Area;
