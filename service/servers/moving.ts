import type { Service } from '../base/service';
import { isFull } from '../calls/groups/joining';
import { rightsOf } from '../chats/rights';
import type { ChatRow, MemberRow, TopicRow } from '../chats/tables';

/** Why a member can't be moved to a voice channel. Without this check, they would leave their call and get no other. */
export function whyNoPlace(service: Service, chat: ChatRow, member: MemberRow, { id, kind, user_limit }: TopicRow): string | undefined {
  if (!rightsOf(service, chat, member, id).has('connect')) return 'Этот участник не может подключиться к тому каналу';
  return isFull(service, -id, kind === 'video' ? 'call' : 'room', user_limit) ? 'В том канале уже нет места' : undefined;
}
