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

/** The `chat_id` of a frame. A server's voice channel has a negative one. */
export function chatOf({ chat_id }: Body): number {
  return Number.isSafeInteger(chat_id) ? (chat_id as number) : refuse(400, 'Чат: неверный номер');
}

/** A chat or voice channel with what one person may do in its call. */
export interface Place {
  title: string;
  chat: ChatRow;
  member: MemberRow;
  /** The most participants, 0 for no limit. */
  most: number;
  may: (right: Right) => boolean;
  mayStart: (mode: CallMode) => boolean;
  /** Moderators have silenced them for some time. */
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

/** `placeFor` for a participant. Undefined when they may not stay. */
export function placeNow(service: Service, placeId: number, me: UserRow): Place | undefined {
  try {
    return placeFor(service, placeId, me);
  } catch (error) {
    if (error instanceof Refusal) return undefined;
    throw error;
  }
}

/** The rights in a call. Viewers of a stream can only write. */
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

/** Whether a text in a call passes the chat's filters. If not, its writer learns why. */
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

/** Whether other voices get quieter while this person speaks. */
export const leads = ({ may }: Place, placeId: number): boolean => may('priority_speaker') && placeId < 0;

/** Connected users who can see that there is a call. */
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
