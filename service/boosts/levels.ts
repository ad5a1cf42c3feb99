import { LOOK_LEVELS } from '#common/people/looklevels';
import type { BoostPerk, Target } from '#common/records/boosts';
import type { Chat } from '#common/types';
import type { Service } from '../base/service';
import { type Sql, sql } from '../base/sql';
import { tellChat } from '../chats/members';
import type { ChatRow } from '../chats/tables';
import { tellOthers } from '../people/presence';
import type { UserRow } from '../people/tables';
import type { BoostRow } from './tables';

/** A chat or bot that gets votes. */
export interface Aim {
  type: Target;
  id: number;
}

/** The votes that each level needs. */
export const LEVELS = [1, 5, 15, 30, 50, 100, 200, 500];

/** The level from which a bot can ask for money. */
export const PAYING_LEVEL = 2;

const BADGE: BoostPerk = { key: 'badge', level: 1, title: 'Значок уровня', text: 'Виден рядом с названием' };

export const PERKS: Record<Target, BoostPerk[]> = {
  chat: [
    BADGE,
    { key: 'video', level: 3, title: 'Живая аватарка', text: 'Видео вместо картинки, даже без Premium' },
    { key: 'frame', level: LOOK_LEVELS.frame.chat, title: 'Рамка аватарки', text: 'Сияет в списке чатов у всех' },
    { key: 'wallpaper', level: LOOK_LEVELS.wallpaper.chat, title: 'Фон для всех', text: 'Один фон у каждого участника' },
  ],
  bot: [
    BADGE,
    { key: 'money', level: PAYING_LEVEL, title: 'Приём оплаты', text: 'Бот выставляет счета в рублях' },
    { key: 'frame', level: LOOK_LEVELS.frame.bot, title: 'Рамка аватарки', text: 'Сияет у всех, кто пишет боту' },
  ],
};

export const aimOf = ({ chat_id, bot_id }: Pick<BoostRow, 'chat_id' | 'bot_id'>): Aim =>
  chat_id ? { type: 'chat', id: chat_id } : { type: 'bot', id: bot_id as number };

/** A condition for the votes of one chat or bot. */
export const here = ({ type, id }: Aim): Sql => (type === 'chat' ? sql`chat_id = ${id}` : sql`bot_id = ${id}`);

export const votesOf = ({ db }: Service, aim: Aim): number => db.number`SELECT sum(count) FROM boosts WHERE ${here(aim)}`;

export const levelOf = (service: Service, aim: Aim): number => {
  const votes = votesOf(service, aim);
  return LEVELS.filter((needed) => needed <= votes).length;
};

/** The looks that a chat's level allows. Others are kept, and show again when the level rises. */
export const looksOf = ({ wallpaper = null, frame = null, look_given }: ChatRow, level: number): Pick<Chat, 'wallpaper' | 'frame'> => ({
  wallpaper: look_given || level >= LOOK_LEVELS.wallpaper.chat ? wallpaper : null,
  frame: look_given || level >= LOOK_LEVELS.frame.chat ? frame : null,
});

/** Changes votes, and sends the new level to those who see the chat or bot. Returns the level. */
export function changeVotes(service: Service, aim: Aim, change: () => void): number {
  const { db } = service;
  const before = levelOf(service, aim);
  change();
  const level = levelOf(service, aim);
  if (level === before) return level;
  if (aim.type === 'bot') tellOthers(service, db.get('users', aim.id) as UserRow);
  // With the level, the chat's looks may have appeared or gone.
  else tellChat(service, aim.id, 'chat', { id: aim.id, level, ...looksOf(db.get('chats', aim.id) as ChatRow, level) });
  return level;
}
