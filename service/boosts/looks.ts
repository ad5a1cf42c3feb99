/*
 * Lets administrators of groups and channels, and owners of bots, choose looks, and adds levels
 * and looks to the records that other code builds. A choice is stored in the row of the chat or
 * bot, with a mark when the staff gave it despite the level. What people see is decided on
 * reading: listeners compare the current level with `LOOK_LEVELS`, so a stored look can be hidden
 * and come back later without a new request.
 */
import { LOOK_LEVELS } from '#common/people/looklevels';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { ownChat } from '../chats/access';
import { tellChat } from '../chats/members';
import { need } from '../chats/rights';
import { tellOthers } from '../people/presence';
import type { UserRow } from '../people/tables';
import { levelOf, looksOf } from './levels';

/** Valid names of looks. The client shows a plain one for names that it doesn't know. */
const NAMES = {
  wallpaper: /^(?:[a-z_]{1,40}|grad:#[0-9a-f]{6},#[0-9a-f]{6},\d{1,3})$/i,
  frame: /^frame_[a-z]{1,30}$/,
};
/**
 * The keys are also column names in `chats`, which the chat route relies on when it writes
 * `[look]`.
 */
type Look = keyof typeof NAMES;

/** Requests to change the looks that levels unlock. */
export function looks(service: Service): void {
  const { db, events, routes } = service;

  // Null takes the look off. Other values must match the pattern for their kind, so `frame_gold`
  // passes and `red;` gets a 400.
  const chosen = (look: Look, value: unknown): string | null => {
    if (value === null) return null;
    const name = check.text(value, 'Оформление', 80, 1);
    return NAMES[look].test(name) ? name : refuse(400, 'Такого оформления нет');
  };

  /** Whether the staff gives a look that the level doesn't allow. Refuses others. */
  const given = (level: number, needed: number, me: UserRow): boolean => {
    // False means that the level is enough and no mark is needed, so the look will depend on
    // votes.
    if (level >= needed) return false;
    return me.is_admin || refuse(403, `Откроется на ${needed} уровне`);
  };

  routes.on('POST /api/chats/:id/look', ({ me, id, body }) => {
    const { chat, member } = ownChat(service, id, me);
    if (chat.pair) refuse(403, 'Оформление есть у групп и каналов');
    need(service, chat, member, 'change_info', 'Оформление меняют администраторы');
    // One request changes one look. When the body has both, the wallpaper is taken and the frame
    // is left alone.
    const look: Look = 'wallpaper' in body ? 'wallpaper' : 'frame';
    const level = levelOf(service, { type: 'chat', id });
    // A look given by the staff stays when the chat changes its other one.
    const other = look === 'wallpaper' ? chat.frame : chat.wallpaper;
    // One mark covers both looks. If the staff gave the wallpaper and the owner then picks a frame
    // that the level allows, the first part is false, but the second keeps the mark while a
    // wallpaper is set.
    const look_given = given(level, LOOK_LEVELS[look].chat, me) || (!!chat.look_given && !!other);
    const changed = db.change('chats', chat, { [look]: chosen(look, body[look]), look_given });
    // Built from the changed row, since `chat` still holds the old look.
    tellChat(service, id, 'chat', { id, ...looksOf(changed, level) });
  });

  routes.on('POST /api/bots/:id/look', ({ me, id, body }) => {
    const bot = db.get('users', id);
    if (!bot?.is_bot) refuse(404, 'Бот не найден');
    if (bot.owner_id !== me.id) refuse(403, 'Оформление меняет владелец бота');
    // A bot has just one look, so the mark is simply set anew with each choice.
    const look_given = given(levelOf(service, { type: 'bot', id }), LOOK_LEVELS.frame.bot, me);
    tellOthers(service, db.change('users', bot, { bot_frame: chosen('frame', body.frame), look_given }));
  });

  events.on('chat record', ({ record, chat }) => {
    if (chat.type !== 'group' && chat.type !== 'channel') return;
    const level = levelOf(service, { type: 'chat', id: chat.id });
    Object.assign(record, { level, ...looksOf(chat, level) });
  });
  events.on('face record', ({ record, user: { id, bot_frame, look_given } }) => {
    // The frame is tested first, so that votes aren't counted for faces without one.
    if (bot_frame && (look_given || levelOf(service, { type: 'bot', id }) >= LOOK_LEVELS.frame.bot)) record.frame = bot_frame;
  });
  events.on('user record', ({ record, user }) => {
    if (user.is_bot) Object.assign(record, { bot_level: levelOf(service, { type: 'bot', id: user.id }) });
  });
}
