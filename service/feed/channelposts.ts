import type { ChannelPost, Message, PostPicture } from '#common/types';
import type { Service } from '../base/service';
import type { ChatRow } from '../chats/tables';
import { messageFor } from '../messages/records';
import type { MessageRow } from '../messages/tables';
import { isVisible } from '../messages/visible';

/** What a message shows to everybody at once. What is veiled, opens once or has to be bought stays in its channel. */
export function picturesOf({ type, media }: Pick<Message, 'type' | 'media'>): PostPicture[] {
  const all: object[] = type === 'album' ? ((media as Message<'album'>['media'])?.items ?? []) : media ? [{ ...media, type }] : [];
  return (all as (PostPicture & { type: string; spoiler?: boolean; once?: boolean })[])
    .filter(({ type, url, spoiler, once }) => url && !spoiler && !once && ['image', 'gif', 'video'].includes(type))
    .map(({ type, url, w, h, duration }) => ({ type: type === 'video' ? 'video' : 'image', url, w, h, duration }));
}

/** A channel's message as a post, or nothing where it has none to show to this reader. */
export function channelPostFor(service: Service, message: MessageRow, reader: number): ChannelPost | null {
  const { db } = service;
  const chat = db.get('chats', message.chat_id) as ChatRow;
  const member = db.get('members', chat.id, reader);
  if (!(member || chat.is_public) || !isVisible(service, message, member)) return null;
  // A chat that the reader has locked or hidden shows nowhere else.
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
