import type { CallMode } from '../../www/app/core/types';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import { ownChat } from '../chats/access';
import { isAdmin, listeners } from '../chats/members';
import type { UserRow } from '../people/tables';

/** The chat that a frame names. A server's voice channels have ids below 0. */
export function chatOf({ chat_id }: Body): number {
  return Number.isSafeInteger(chat_id) ? (chat_id as number) : refuse(400, 'Чат: неверный номер');
}

/** Where people talk: a group, a channel or, one day, a channel of a server, and what somebody may do there. */
export interface Place {
  title: string;
  /** They may begin a call of this kind. */
  mayStart: (mode: CallMode) => boolean;
  can_speak: boolean;
  can_video: boolean;
  can_stream: boolean;
  can_vad: boolean;
}

export function placeFor(service: Service, chatId: number, me: UserRow): Place {
  if (chatId < 0) refuse(404, 'Такого голосового канала нет');
  const { chat, member } = ownChat(service, chatId, me);
  if (chat.pair) refuse(400, 'Здесь можно позвонить только вдвоём');
  const mayStart = (mode: CallMode) => (mode === 'stream' ? isAdmin(member) : chat.type === 'group');
  return { title: chat.title, mayStart, can_speak: true, can_video: true, can_stream: true, can_vad: true };
}

/** Who sees that people talk there, of those who are connected. */
export const onlookers = (service: Service, chatId: number): number[] => (chatId < 0 ? [] : listeners(service, chatId));
