import type { Right } from '#common/chats/rights';
import type { CallRights } from '#common/records/calls';
import type { CallMode } from '#common/types';
import { Refusal, refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import { ownChat } from '../chats/access';
import { listeners, seeing } from '../chats/members';
import { ChatRights, heldBack, isAdmin, need, rightsOf } from '../chats/rights';
import type { ChatRow, MemberRow } from '../chats/tables';
import type { UserRow } from '../people/tables';

/** The place that a frame names: a chat, or below 0 the voice channel of a server. */
export function chatOf({ chat_id }: Body): number {
  return Number.isSafeInteger(chat_id) ? (chat_id as number) : refuse(400, 'Чат: неверный номер');
}

/** Where people talk, and what somebody may do there. */
export interface Place {
  title: string;
  chat: ChatRow;
  member: MemberRow;
  /** The most people who may be there at a time; 0 for any number. */
  most: number;
  may: (right: Right) => boolean;
  mayStart: (mode: CallMode) => boolean;
  /** Moderators have silenced them for a while. */
  silenced: boolean;
}

export function placeFor(service: Service, placeId: number, me: UserRow): Place {
  const channel = placeId < 0 ? (service.db.get('topics', -placeId) ?? refuse(404, 'Такого голосового канала нет')) : undefined;
  const { chat, member } = ownChat(service, channel?.chat_id ?? placeId, me);
  if (chat.pair) refuse(400, 'Здесь можно позвонить только вдвоём');
  if (channel) need(service, chat, member, 'connect', undefined, channel.id);
  const rights = rightsOf(service, chat, member, channel?.id);
  const mayStart = (mode: CallMode): boolean => {
    if (channel) return mode === (channel.kind === 'video' ? 'call' : 'room') && /^(?:voice|video)$/.test(channel.kind ?? '');
    if (mode === 'stream') return isAdmin(service, member);
    return chat.type === 'group' && (rights.has('start_calls') || (mode === 'room' && !!chat.voice_room));
  };
  return {
    chat,
    member,
    title: channel?.title ?? chat.title,
    most: channel?.user_limit ?? 0,
    may: (right) => rights.has(right),
    mayStart,
    silenced: !!heldBack(service, chat, member),
  };
}

/** The same for somebody who is there already; nothing when they may be there no longer. */
export function placeNow(service: Service, placeId: number, me: UserRow): Place | undefined {
  try {
    return placeFor(service, placeId, me);
  } catch (error) {
    if (error instanceof Refusal) return undefined;
    throw error;
  }
}

/** What somebody may do in a call of a kind. Whoever only watches has nothing to say, but may write. */
export function rightsIn({ may, silenced }: Place, mode: CallMode, viewer: boolean): CallRights {
  return {
    can_speak: may('speak') && !viewer,
    can_vad: may('use_vad'),
    can_video: may('video'),
    can_stream: may('stream'),
    can_write: !silenced && (mode === 'stream' || may('send_messages')),
    timeout: silenced,
  };
}

/** Whether words that somebody shows to a call pass, as in a message there. They learn why not. */
export function passes(service: Service, placeId: number, user: UserRow, text: string): boolean {
  const { chat, member } = placeFor(service, placeId, user);
  const topic_id = placeId < 0 ? -placeId : undefined;
  try {
    if (text) service.events.tell('saying', { chat, member, topic_id, text, isNew: false });
    return true;
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    service.realtime.send([user.id], 'notify', { kind: 'broadcast', text: error.message });
    return false;
  }
}

/** Whether the others are lowered while somebody talks. */
export const leads = ({ may }: Place, placeId: number): boolean => may('priority_speaker') && placeId < 0;

/** Who sees that people talk there, of those who are connected. */
export function onlookers(service: Service, placeId: number): number[] {
  if (placeId > 0) {
    const chat = service.db.get('chats', placeId);
    const here = listeners(service, placeId);
    if (!chat?.rules?.require) return here;
    const rights = new ChatRights(service, chat);
    return here.filter((user) => !rights.mustAccept(service.db.get('members', placeId, user)));
  }
  const channel = service.db.get('topics', -placeId);
  return channel ? seeing(service, channel.chat_id, channel.id, listeners(service, channel.chat_id)) : [];
}
