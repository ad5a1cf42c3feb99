import type { ChannelPost, Message, PostPicture } from '#common/types';
import type { Service } from '../base/service';
import type { ChatRow } from '../chats/tables';
import { messageFor } from '../messages/records';
import type { MessageRow } from '../messages/tables';
import { isVisible } from '../messages/visible';

/** The pictures and videos that everybody can see. Blurred, view-once and paid ones stay in the channel. */
export function picturesOf({ type, media }: Pick<Message, 'type' | 'media'>): PostPicture[] {
  const all: object[] = type === 'album' ? ((media as Message<'album'>['media'])?.items ?? []) : media ? [{ ...media, type }] : [];
  return (all as (PostPicture & { type: string; spoiler?: boolean; once?: boolean })[])
    .filter(({ type, url, spoiler, once }) => url && !spoiler && !once && ['image', 'gif', 'video'].includes(type))
    .map(({ type, url, w, h, duration }) => ({ type: type === 'video' ? 'video' : 'image', url, w, h, duration }));
}

/** A channel's message as a post. Null if it has nothing that this reader can see. */
export function channelPostFor(service: Service, message: MessageRow, reader: number): ChannelPost | null {
  const { db } = service;
  const chat = db.get('chats', message.chat_id) as ChatRow;
  const member = db.get('members', chat.id, reader);
  if (!(member || chat.is_public) || !isVisible(service, message, member)) return null;
  // Posts of a locked or hidden chat must not show in the feed.
  if (member?.locked || member?.hidden) return null;
  const { id, type, created_at, media, text = '', reactions = [], comments = 0, views, price } = messageFor(service, message, reader);
  const pictures = picturesOf({ type, media });
  if (type === 'system' || price || !(text || pictures.length)) return null;
  const { title, avatar = null, color, verified, username = null } = chat;
  return {
    kind: 'channel',
    id: id as number,
    chat: { id: chat.id, title, avatar, color, verified, username, member: !!member },
    created_at,
    text,
    media: pictures,
    reactions,
    comments,
    views,
    reacted: reactions.filter(({ users }) => users.includes(reader)).map(({ emoji }) => emoji),
  };
}
